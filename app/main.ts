import { startWorkers } from './bus/startWorkers'

const { threads, startOthers } = startWorkers(window.config)
// The return from a sign-in has no screen of its own, and needs the cloud before there is one.
if (location.pathname === '/auth/validate') startOthers()
// The database loads while the window does.
const { startWindow } = await import('./startWindow')
await startWindow(threads)
// They would hold up the first screen, which is being painted.
setTimeout(startOthers, 100)
