import { diffLists } from '@/shared/diffLists'

/**
 * Joins two changes of one text: our text, with the lines that another program has added to `before` in the meantime.
 * Null when it also removed something, or added lines to a part that we removed: then the two texts cannot be joined
 * safely.
 */
export function takeOverLines(before: string, ours: string, theirs: string): string | null {
  const [old, our, their] = [before, ours, theirs].map(linesOf) as [string[], string[], string[]]
  const additions = diffLists(old, their)
  if (additions.some(({ from, to }) => from < to)) return null

  const changes = diffLists(old, our)
  const merged = [...our]
  for (const { from: place, newFrom, newTo } of additions.toReversed()) {
    const last = changes.findLast(({ from, to }) => from < place || to === place)
    if (last && last.to > place) return null
    const added = their.slice(newFrom, newTo)
    const ownAdded = last?.to === place ? our.slice(last.newFrom, last.newTo) : []
    if (ownAdded.join('').includes(added.join(''))) continue
    const rest = added.slice(countShared(ownAdded, added))
    merged.splice(last ? last.newTo + place - last.to : place, 0, ...rest)
  }
  return merged.join('')
}

/** How many lines both begin with. After a write that broke off, some of our lines can be in the file already. */
function countShared(ours: string[], theirs: string[]): number {
  const parting = theirs.findIndex((item, at) => item !== ours[at])
  const shared = theirs.slice(0, parting)
  const lastFilled = shared.findLastIndex(item => item.trim() !== '')
  // Lines and line ends are separate items, so the count is even.
  const count = 2 * Math.ceil((lastFilled + 1) / 2)
  return count <= shared.length ? count : 0
}

/** With the line ends as items of their own: a last line has none, and stays the same when others come after it. */
function linesOf(text: string): string[] {
  return text.split(/(\r?\n)/)
}
