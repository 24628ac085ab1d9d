import { startWorkers } from './bus/startWorkers'

const { threads, startOthers } = startWorkers(window.config)
// The database loads while the window does.
const { startWindow } = await import('./startWindow')
await startWindow(threads)
// They would hold up the first screen, which is being painted.
setTimeout(startOthers, 100)
