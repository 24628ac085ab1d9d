import { countBy, isEmpty, sortedLastIndex } from 'lodash-es'
import { diffLists } from '@/shared/diffLists'

/**
 * Joins two changes of one text: our text, with the lines that another program has added to `before` in the meantime.
 * Null when it also removed something, or added lines to a part that we removed: then the two texts cannot be joined
 * safely. So it is when one of several added lines is one of ours, or its beginning: only the database knows whether it was
 * ours before, and which names a picture has had.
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
    const isNear = ({ from, to }: { from: number; to: number }) =>
      old.slice(Math.min(to, place), Math.max(from, place)).every(isBlank)
    const nearby = changes.filter(isNear).flatMap(({ newFrom, newTo }) => our.slice(newFrom, newTo))
    if (holdsRun(ownAdded, added) || holdsLines(nearby, added)) continue
    if (goesOn(nearby, added)) return null
    const ownPlace = last ? last.newTo + place - last.to : place
    const held = last ? countHeld(our.slice(last.newFrom, ownPlace), last.newTo - last.newFrom, added) : 0
    const news = added.slice(held || countShared(ownAdded, added))
    const isOurs = (item: string) => nearby.includes(item) || (isPicture(item) && nearby.some(isPicture))
    if (news.some(item => !isBlank(item) && isOurs(item))) return null
    merged.splice(ownPlace, 0, ...news)
  }
  return merged.join('')
}

/** Whether theirs stand in ours, one behind the other. */
function holdsRun(ours: string[], theirs: string[]): boolean {
  const [lines, wanted] = [ours, theirs].map(items => `\0${items.join('\0')}\0`) as [string, string]
  return lines.includes(wanted)
}

/** Whether one of our lines begins as one of theirs, and is longer. */
function goesOn(ours: string[], theirs: string[]): boolean {
  const lines = ours.toSorted()
  return theirs.some(item => !isBlank(item) && lines[sortedLastIndex(lines, item)]?.startsWith(item))
}

/**
 * Whether ours hold theirs already, in any order and with other blank lines. Both have them from a third program or device.
 */
function holdsLines(ours: string[], theirs: string[]): boolean {
  const [lines, wanted] = [ours, theirs].map(items => countBy(items.filter(item => !isBlank(item))))
  return !isEmpty(wanted) && Object.entries(wanted).every(([line, count]) => (lines?.[line] ?? 0) >= count)
}

function isPicture(item: string): boolean {
  return /!\[|<im/.test(item)
}

function isBlank(item: string): boolean {
  return item.trim() === ''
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

/**
 * How many of their lines stand at the end of ours already, because both have them from a third program or device. Of ours
 * the first `changed` ones are new.
 */
function countHeld(ours: string[], changed: number, theirs: string[]): number {
  for (let count = Math.min(ours.length, theirs.length, MOST_HELD); count > 0; count--) {
    const start = ours.length - count
    const isSame = ours.every((item, at) => at < start || item === theirs[at - start])
    if (isSame && ours.slice(start, changed).some(item => item.trim() !== '')) return count
  }
  return 0
}

/** The work can grow with the square of this. */
const MOST_HELD = 500

/** With the line ends as items of their own: a last line has none, and stays the same when others come after it. */
function linesOf(text: string): string[] {
  return text.split(/(\r?\n)/)
}
