import { setTimeout as wait } from 'node:timers/promises'

/** Milliseconds. By then a disk that answers at all has done what it was asked for. */
const PATIENCE = 3000

/**
 * A process that ends waits for all that it has asked of its disks. A network drive that does not answer would keep it for
 * minutes, or for good, long after its window has gone.
 */
export async function forgetSilentDisks(): Promise<void> {
  const isWaiting = () => process.getActiveResourcesInfo().some(name => name.startsWith('FSReq'))
  for (const end = Date.now() + PATIENCE; Date.now() < end; await wait(20)) if (!isWaiting()) return
  process.once('exit', () => process.kill(process.pid, 'SIGKILL'))
}
