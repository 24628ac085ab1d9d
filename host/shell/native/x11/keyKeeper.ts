import { parentPort, workerData } from 'node:worker_threads'
import type { HeldKeys } from '../NativeDesktop'
import { holdKeys } from './holdKeys'
import type { KeyKeeperWork } from './startKeyKeeper'
import { typeUnseen } from './typeUnseen'
import { XDisplay } from './XDisplay'

/** The thread of `startKeyKeeper`. It ends when the keys are given or taken. */
const port = parentPort!
const asked = new Promise<keyof HeldKeys>(resolve => port.once('message', resolve))
const { browser, taken } = workerData as KeyKeeperWork
const display = await XDisplay.connect()
const keys: Partial<HeldKeys> = taken ? { give: typeUnseen(display, browser, taken) } : holdKeys(display, browser)
port.postMessage(await keys[await asked]?.())
