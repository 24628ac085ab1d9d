import { diffIndices } from 'node-diff3'
import type { PageHtml } from '@/shared/records'
import { readElement, splitContent } from './contentParts'

/** What became of the parts of a text on one side. */
interface Alignment {
  /** By the part's place: its new form, or null where it was taken out. */
  versions: (string | null)[]
  /** What was put in before each part, and at the end. */
  insertions: string[][]
}

const MOST_COMPARISONS = 100_000
/** How far from its place the former state of a part is looked for. */
const LOOK_AHEAD = 30

/**
 * Joins two changes of one page that began from the same content. Where both changed the same words, both stay: a
 * person can take out what is too much, but nobody can bring back what was lost.
 */
export function mergeContent(base: PageHtml, ours: PageHtml, theirs: PageHtml): PageHtml {
  if (theirs === base || ours === theirs) return ours
  if (ours === base) return theirs
  return joinParts(mergeParts(splitContent(base), splitContent(ours), splitContent(theirs)))
}

/** Words of both sides that come together stay words. */
function joinParts(parts: string[]): string {
  const written = parts.filter(Boolean)
  const touches = (before: string | undefined, part: string) => /[^\s>]$/.test(before ?? '') && /^[^\s<]/.test(part)
  return written.map((part, index) => (touches(written[index - 1], part) ? ` ${part}` : part)).join('')
}

/** The same when it is not known from which of some versions their change began. */
export function mergeFromClosest(versions: readonly PageHtml[], ours: PageHtml, theirs: PageHtml): PageHtml {
  const [first, ...others] = versions
  if (first === undefined) return theirs
  const parts = new Set(splitContent(theirs))
  const distance = (version: PageHtml) => {
    const own = splitContent(version)
    return own.length + parts.size - 2 * own.filter(part => parts.has(part)).length
  }
  let closest = first
  for (const version of others) if (distance(version) <= distance(closest)) closest = version
  return mergeContent(closest, ours, theirs)
}

function mergeParts(base: string[], ours: string[], theirs: string[]): string[] {
  const our = align(base, ours)
  const their = align(base, theirs)
  const merged: string[] = []
  for (let place = 0; place <= base.length; place++) {
    merged.push(...keepBoth(our.insertions[place]!.join(''), their.insertions[place]!.join('')))
    if (place < base.length) merged.push(...mergePart(base[place]!, our.versions[place]!, their.versions[place]!))
  }
  return merged
}

function align(base: string[], side: string[]): Alignment {
  const versions: (string | null)[] = [...base]
  const insertions: string[][] = Array.from({ length: base.length + 1 }, () => [])
  for (const { start, before, after } of findChanges(base, side)) {
    const { length } = before
    const formerWords = length > 1 || after.length > 1 ? before.map(part => new Set(wordsOf(part))) : []
    let next = 0
    for (const part of after) {
      const isOnlyPart = length === 1 && after.length === 1
      const found = isOnlyPart ? 0 : findSimilar(formerWords, next, part)
      if (found < 0) {
        insertions[start + next]!.push(part)
        continue
      }
      versions.fill(null, start + next, start + found)
      versions[start + found] = part
      next = found + 1
    }
    versions.fill(null, start + next, start + length)
  }
  return { versions, insertions }
}

interface Change {
  start: number
  before: string[]
  after: string[]
}

/** Comparing every part with every other takes long: only what lies between the unchanged ends is compared. */
function findChanges(base: string[], side: string[]): Change[] {
  const shortest = Math.min(base.length, side.length)
  let head = 0
  while (head < shortest && base[head] === side[head]) head++
  let tail = 0
  while (tail < shortest - head && base.at(-1 - tail) === side.at(-1 - tail)) tail++

  const before = base.slice(head, base.length - tail)
  const after = side.slice(head, side.length - tail)
  if (before.length * after.length > MOST_COMPARISONS) return [{ start: head, before, after }]
  return diffIndices(before, after).map(({ buffer1: [start], buffer1Content, buffer2Content }) => ({
    start: head + start,
    before: buffer1Content,
    after: buffer2Content,
  }))
}

/** Where one part is likely to be the former state of another: they share half of their words. */
function findSimilar(formerWords: Set<string>[], from: number, part: string): number {
  const own = wordsOf(part)
  const isSimilar = (former: Set<string>) =>
    own.filter(word => former.has(word)).length * 2 >= Math.max(own.length, former.size)
  const near = formerWords.slice(from, from + LOOK_AHEAD).findIndex(isSimilar)
  return near < 0 ? near : from + near
}

function wordsOf(part: string): string[] {
  return part.match(/[^\s<>]+/g) ?? []
}

/** A part that one side changed outlives its removal by the other. */
function mergePart(base: string, ours: string | null, theirs: string | null): string[] {
  if (ours === theirs) return ours === null ? [] : [ours]
  if (ours === base) return theirs === null ? [] : [theirs]
  if (theirs === base) return ours === null ? [] : [ours]
  if (ours === null || theirs === null) return [ours ?? theirs!]

  const [baseElement, ourElement, theirElement] = [base, ours, theirs].map(readElement)
  const isSameElement = baseElement && ourElement?.name === baseElement.name && theirElement?.name === baseElement.name
  if (!isSameElement) return keepBoth(ours, theirs)

  const opening = ourElement.opening === baseElement.opening ? theirElement.opening : ourElement.opening
  const inner = mergeContent(baseElement.inner, ourElement.inner, theirElement.inner)
  return [`${opening}${inner}</${baseElement.name}>`]
}

/** A change that is on its way twice, once as it was and once typed on, is one change. */
function keepBoth(ours: string, theirs: string): string[] {
  if (ours.includes(theirs)) return ours ? [ours] : []
  if (theirs.includes(ours)) return [theirs]
  return [ours, theirs]
}
