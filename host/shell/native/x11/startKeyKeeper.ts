import { once } from 'node:events'
import { Worker } from 'node:worker_threads'

/**
 * Holds the keys in a thread of its own. On a busy machine the host is still starting for a second or two when the
 * browser's window is there, and what is typed until then would be lost.
 */
export function startKeyKeeper(browser: number): () => Promise<void> {
  const thread = new Worker(new URL('./velnor-keys.mjs', import.meta.url), { workerData: browser })
  const ended = once(thread, 'exit')
  // Whoever waits for the keys hears of it.
  ended.catch(() => {})
  return async () => {
    thread.postMessage('give')
    await ended
  }
}
