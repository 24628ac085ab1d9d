import { startWorkers } from './bus/startWorkers'

const { threads, startOthers } = startWorkers()
// The database loads while the window does.
const { startWindow } = await import('./startWindow')
await startWindow(threads)
startOthers()
