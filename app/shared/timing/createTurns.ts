import { KeyedQueue } from './KeyedQueue'

/** Makes a function that does the work it is given one after another, however each ends. */
export function createTurns(): <Result>(work: () => Promise<Result>) => Promise<Result> {
  const queue = new KeyedQueue()
  return work => queue.run('', work)
}
