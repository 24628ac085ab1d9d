import { startWorkers } from './bus/startWorkers'
import { atMost } from './shared/timing/atMost'

/** Milliseconds. */
const LONGEST_WAIT = 1000

// Otherwise the boot page says why velnor cannot run here.
if ('config' in window) await start()

async function start(): Promise<void> {
  const { threads, startOthers } = startWorkers(window.config)
  // The return from a sign-in has no screen of its own, and needs the cloud before there is one.
  if (location.pathname === '/auth/validate') startOthers()
  // The database loads while the window does.
  const { startWindow } = await import('./startWindow')
  const { opened } = await startWindow(threads)
  // They would hold up the first page, which is being read and painted.
  await atMost(LONGEST_WAIT, opened)
  startOthers()
}
