import type { Turns } from './createTurns'

/** Whoever asks before the work begins shares its result. Nobody gets one that was begun before they asked. */
export function shareNext<Result>(inTurn: Turns, work: () => Promise<Result>): () => Promise<Result> {
  let next: Promise<Result> | null = null
  return () =>
    (next ??= inTurn(() => {
      next = null
      return work()
    }))
}
