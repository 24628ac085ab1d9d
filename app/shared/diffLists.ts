/** A stretch of the first list, and what stands for it in the second. Ends are exclusive. */
export interface Difference {
  from: number
  to: number
  newFrom: number
  newTo: number
}

/** The work grows with the square of this. Lists that differ more count as different all the way between their ends. */
const MOST_EDITS = 2000

/** Where two lists differ, in order, with as few items taken out and put in as can be. */
export function diffLists(before: readonly string[], after: readonly string[]): Difference[] {
  const shortest = Math.min(before.length, after.length)
  let head = 0
  while (head < shortest && before[head] === after[head]) head++
  let tail = 0
  while (tail < shortest - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++

  const [old, next] = [before.slice(head, before.length - tail), after.slice(head, after.length - tail)]
  if (!old.length && !next.length) return []
  const rounds = old.length && next.length ? searchPath(old, next) : null
  const found = rounds
    ? followPath(rounds, old.length, next.length)
    : [{ from: 0, to: old.length, newFrom: 0, newTo: next.length }]
  return found.map(({ from, to, newFrom, newTo }) => ({
    from: head + from,
    to: head + to,
    newFrom: head + newFrom,
    newTo: head + newTo,
  }))
}

/** Myers' search: for each number of edits, how far in `before` each diagonal can be followed. */
function searchPath(before: readonly string[], after: readonly string[]): Int32Array[] | null {
  const rounds: Int32Array[] = []
  for (let edits = 0; edits <= MOST_EDITS; edits++) {
    const last = rounds.at(-1)
    const reach = new Int32Array(edits + 1)
    rounds.push(reach)
    for (let lane = 0; lane <= edits; lane++) {
      let at = !last ? 0 : isInsertion(last, lane) ? last[lane]! : last[lane - 1]! + 1
      const diagonal = 2 * lane - edits
      while (at < before.length && at - diagonal < after.length && before[at] === after[at - diagonal]) at++
      reach[lane] = at
      if (at >= before.length && at - diagonal >= after.length) return rounds
    }
  }
  return null
}

function isInsertion(last: Int32Array, lane: number): boolean {
  return lane === 0 || (lane < last.length && last[lane - 1]! < last[lane]!)
}

function followPath(rounds: Int32Array[], length: number, newLength: number): Difference[] {
  const differences: Difference[] = []
  let lane = (length - newLength + rounds.length - 1) / 2
  for (let edits = rounds.length - 2; edits >= 0; edits--) {
    const inserts = isInsertion(rounds[edits]!, lane)
    if (!inserts) lane--
    const from = rounds[edits]![lane]!
    const newFrom = from - (2 * lane - edits)
    const [to, newTo] = inserts ? [from, newFrom + 1] : [from + 1, newFrom]
    const next = differences.at(-1)
    if (next?.from === to && next.newFrom === newTo) Object.assign(next, { from, newFrom })
    else differences.push({ from, to, newFrom, newTo })
  }
  return differences.reverse()
}
