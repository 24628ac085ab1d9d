import { diffLists } from '@/shared/diffLists'

/**
 * Our text with the lines that others have put into theirs since both were `before`. Null when they also took something
 * out, or wrote where we did away with what was around it.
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

/** Lines at the start of both: of ours some may be in the file since a write that broke off. */
function countShared(ours: string[], theirs: string[]): number {
  const parting = theirs.findIndex((item, at) => item !== ours[at])
  const shared = theirs.slice(0, parting)
  const lastFilled = shared.findLastIndex(item => item.trim() !== '')
  // With their line ends, which stand before the lines or behind them.
  const count = 2 * Math.ceil((lastFilled + 1) / 2)
  return count <= shared.length ? count : 0
}

/** With the line ends as items of their own: a last line has none, and stays the same when others come after it. */
function linesOf(text: string): string[] {
  return text.split(/(\r?\n)/)
}
