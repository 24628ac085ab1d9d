import { maxBy } from 'lodash-es'

/** From where a directory goes, and where to. Null for one that is gone at the end. */
interface Move {
  from: string | null
  to: string | null
}

/**
 * Orders the moves of directories that lie in each other. Each path is noted as it is after all other moves. Example:
 * "A" becomes "B", and "B/x" becomes "B/y": the second directory is at "B/x" only once the first has moved.
 */
export function* inFolderOrder<Job>(jobs: Job[], moveOf: (job: Job) => Move, sep: string): Generator<Job> {
  const all = new Map(jobs.map(job => [job, moveOf(job)]))
  const waiting = new Map(all)
  // Where the nearest directory around it has arrived, those farther out are there too: they were made for that one.
  const lies = (path: string | null, job: Job) => {
    const around = [...all].filter(([other, { to }]) => other !== job && to !== null && path?.startsWith(to + sep))
    const nearest = maxBy(around, ([, { to }]) => to?.length)
    return nearest !== undefined && waiting.has(nearest[0])
  }

  while (waiting.size > 0) {
    // Directories go to the trash last. Earlier they would take along what is still to be moved out of them.
    const staying = [...waiting].filter(([, { to }]) => to !== null)
    const moves = staying.length > 0 ? staying : [...waiting]
    const findable = moves.filter(([job, { from }]) => !lies(from, job))
    const [next] = findable.find(([job, { to }]) => !lies(to, job)) ?? findable[0] ?? moves[0]!
    waiting.delete(next)
    yield next
  }
}
