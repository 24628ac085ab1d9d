import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import type { HeldKeys } from '../NativeDesktop'

export interface KeyKeeperWork {
  browser: number
  /** From windows that have gone. The browser's next window gets them, and is never seen. */
  taken?: Uint8Array[]
}

/**
 * Holds the keys in a thread of its own. On a busy machine the host is still starting for a second or two when the
 * browser's window is there, and what is typed until then would be lost.
 */
export function startKeyKeeper(work: KeyKeeperWork): HeldKeys {
  const thread = new Worker(new URL('./velnor-keys.mjs', import.meta.url), { workerData: work })
  const answered = once(thread, 'message')
  // Whoever waits for the keys hears of it.
  answered.catch(() => {})
  const ask = async (wish: keyof HeldKeys) => {
    thread.postMessage(wish)
    return ((await answered) as unknown[])[0]
  }
  return { give: async () => void (await ask('give')), take: async () => (await ask('take')) as Uint8Array[] }
}
