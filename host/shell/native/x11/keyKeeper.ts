import { parentPort, workerData } from 'node:worker_threads'
import { holdKeys } from './holdKeys'
import { XDisplay } from './XDisplay'

/** The thread of `startKeyKeeper`. It ends when the keys are given. */
const port = parentPort!
const given = new Promise(resolve => port.once('message', resolve))
const give = holdKeys(await XDisplay.connect(), workerData as number)
await given
await give()
