/** In how many blocks of the other text one is looked for. To look through all of a long text takes minutes. */
const LOOK_AHEAD = 500

/**
 * Joins two runs of blocks that differ, in the order of both. `join` answers what stands for one of ours and one of
 * theirs, or null where both stay.
 */
export function joinRuns<Block>(
  ours: readonly Block[],
  theirs: readonly Block[],
  join: (our: Block, their: Block) => Block | null,
): Block[] {
  const joined: Block[][] = []
  let next = 0
  for (const our of ours) {
    const end = Math.min(theirs.length, next + LOOK_AHEAD)
    let pair: Block | null = null
    let place = next
    while (place < end && !(pair = join(our, theirs[place]!))) place++
    joined.push(pair ? [...theirs.slice(next, place), pair] : [our])
    if (pair) next = place + 1
  }
  return [...joined, theirs.slice(next)].flat()
}
