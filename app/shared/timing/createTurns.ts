import { KeyedQueue } from './KeyedQueue'

export interface Turns {
  <Result>(work: () => Promise<Result>): Promise<Result>
  /** Resolves when all work that was given until now is over, however it ended. */
  settled: () => Promise<void>
}

/** Makes a function that does the work it is given one after another, however each ends. */
export function createTurns(): Turns {
  const queue = new KeyedQueue()
  return Object.assign(<Result>(work: () => Promise<Result>) => queue.run('', work), {
    settled: () => queue.settled(''),
  })
}
