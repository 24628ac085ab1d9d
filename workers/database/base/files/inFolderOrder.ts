/** From where a directory goes, and where to. Null for one that is gone at the end. */
interface Move {
  from: string | null
  to: string | null
}

/**
 * Paths are noted as they are when every other move is done. So a directory is found only after those around it have
 * moved, and better goes to its place when that place is there.
 */
export function* inFolderOrder<Job>(jobs: Job[], moveOf: (job: Job) => Move, sep: string): Generator<Job> {
  const waiting = new Map(jobs.map(job => [job, moveOf(job)]))
  const lies = (path: string | null, job: Job) =>
    [...waiting].some(([other, { to }]) => other !== job && to !== null && path?.startsWith(to + sep))

  while (waiting.size > 0) {
    // What goes to the trash takes along all that has not left it yet.
    const staying = [...waiting].filter(([, { to }]) => to !== null)
    const moves = staying.length > 0 ? staying : [...waiting]
    const findable = moves.filter(([job, { from }]) => !lies(from, job))
    const [next] = findable.find(([job, { to }]) => !lies(to, job)) ?? findable[0] ?? moves[0]!
    waiting.delete(next)
    yield next
  }
}
