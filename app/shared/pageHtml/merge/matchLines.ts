import { alignBlocks, isSameTask, wordsOf } from './alignBlocks'
import { htmlOf, isBlank, isLine, taskIdOf, type PageElement, type PageNode } from './elements'
import { cutLine, type Cuts } from './cutWords'
import type { Lines, PageLine } from './pageLines'

/** Letters. A word such as "the" may go in one line and come in another. */
const SMALL = 3

/** What one side made of the lines of the former page. */
export interface Match {
  /** Without the lines that were removed. */
  versions: Map<PageLine, PageLine>
  /** For each line of the side the one whose words it has. New lines have none. */
  owners: Map<PageLine, PageLine>
  /** Other lines that have words of one: it was broken, or joined with another. */
  parts: (readonly [former: PageLine, present: PageLine])[]
  /** Lines of the side that have another place among the others now. */
  moved: ReadonlySet<PageLine>
  /** Lines of the former page that are not as they were, and all that the side has in their place. */
  changed: readonly [former: Lines, present: Lines]
}

/** Finds those that have kept their order. */
export function alignLines(base: Lines, side: Lines): Match {
  const { versions, insertions } = alignBlocks(base.map(nodeOf), side.map(nodeOf))
  const match = { versions: new Map<PageLine, PageLine>(), owners: new Map<PageLine, PageLine>() }
  const [former, present]: [PageLine[], PageLine[]] = [[], []]
  let next = 0
  for (const [at, line] of base.entries()) {
    for (const end = next + insertions[at]!.length; next < end; next++) present.push(side[next]!)
    const version = versions[at] === null ? undefined : side[next++]
    const isVersion = version && isText(version.node) === isText(line.node)
    if (isVersion) {
      match.versions.set(line, version)
      match.owners.set(version, line)
      if (versions[at] === line.node && isWithinSame(line, version)) continue
    }
    former.push(line)
    if (version) present.push(version)
  }
  return { ...match, parts: [], moved: new Set(), changed: [former, [...present, ...side.slice(next)]] }
}

function nodeOf({ node }: PageLine): PageNode {
  return node
}

function nameOf({ node }: PageLine): string {
  return typeof node === 'string' ? '' : node.name
}

export function isWithinSame(one: PageLine, other: PageLine): boolean {
  return (
    one.within.length === other.within.length && one.within.every(({ name }, at) => name === other.within[at]!.name)
  )
}

/** Finds lines that were moved, by their ids and words, and those that have a part of the words of another. */
export function followWords(match: Match, cuts: Cuts): Match {
  const [former, present] = match.changed.map(lines => lines.filter(({ node }) => typeof node === 'object')) as [
    PageLine[],
    PageLine[],
  ]
  const { versions, owners } = match
  const aligned = new Set(owners.keys())
  const parts: Match['parts'] = []
  const release = (line?: PageLine, version?: PageLine) => {
    if (!line || !version) return
    versions.delete(line)
    owners.delete(version)
    aligned.delete(version)
  }
  const pair = (line: PageLine, version: PageLine) => {
    release(line, versions.get(line))
    release(owners.get(version), version)
    versions.set(line, version)
    owners.set(version, line)
  }
  /** A line that has taken the place of another is no version of it when that is found elsewhere. */
  const part = (line?: PageLine, version?: PageLine) => {
    if (line && version && !isRelated(line.node, version.node, cuts)) release(line, version)
  }

  for (const keyOf of [taskIdOf, textOf]) {
    const isOwn = (line: PageLine, owner = owners.get(line)) =>
      owner && (isSameTask(owner.node, line.node) || keyOf(owner.node) === keyOf(line.node))
    const free = findUnique(present, line => (isOwn(line) ? undefined : keyOf(line.node)))
    // Any other empty line may stand for an empty task so far.
    const isFound = (line: PageLine, version = versions.get(line)) =>
      version && (keyOf === textOf || keyOf(version.node) === keyOf(line.node))
    for (const [key, line] of findUnique(former, line => (isFound(line) ? undefined : keyOf(line.node))))
      if (free.has(key)) pair(line, free.get(key)!)
  }
  const lost = listOwnWords(former, versions, cuts)
  const isEnd = (line: PageLine, part: PageLine) => isBroken(line, versions.get(line), part, cuts)
  for (const [line, version] of findShared(lost, listOwnWords(present, owners, cuts), isEnd)) {
    const areTexts = isText(line.node) && isText(version.node)
    if (!areTexts && (nameOf(line) !== nameOf(version) || versions.has(line) || owners.has(version))) continue
    part(line, versions.get(line))
    part(owners.get(version), version)
    if (!versions.has(line) && !owners.has(version)) pair(line, version)
    else if (versions.get(line) !== version) parts.push([line, version])
    if (!owners.has(version)) owners.set(version, line)
  }
  return { ...match, parts, moved: findMoved(versions, aligned) }
}

function findMoved(versions: Match['versions'], aligned: ReadonlySet<PageLine>): Set<PageLine> {
  const moved = new Set<PageLine>()
  if (aligned.size === versions.size) return moved
  const former = [...versions.keys()].sort((one, other) => one.place - other.place)
  const check = (lines: Lines, isBehind: (one: PageLine, other: PageLine) => boolean) => {
    let last: PageLine | undefined
    for (const line of lines) {
      const version = versions.get(line)
      if (version && aligned.has(version)) last = version
      else if (version && last && !isBehind(version, last)) moved.add(version)
    }
  }
  check(former, (one, other) => one.place > other.place)
  check(former.toReversed(), (one, other) => one.place < other.place)
  return moved
}

function findUnique(lines: Lines, keyOf: (line: PageLine) => string | undefined): Map<string, PageLine> {
  const found = new Map<string, PageLine>()
  const doubled = new Set<string>()
  for (const line of lines) {
    const key = keyOf(line)
    if (!key) continue
    if (found.has(key)) doubled.add(key)
    found.set(key, line)
  }
  for (const key of doubled) found.delete(key)
  return found
}

function textOf(node: PageNode): string | undefined {
  return isBlank(node) ? undefined : isText(node) ? node.children.map(htmlOf).join('') : htmlOf(node)
}

function isRelated(former: PageNode, present: PageNode, cuts: Cuts): boolean {
  const id = taskIdOf(former)
  if (isBlank(former) || (id && id === taskIdOf(present))) return true
  const { known } = cutLine(present, cuts)
  return cutLine(former, cuts).list.some(word => known.has(word))
}

/** Whether the last word of the line stands in the next one now, or the first in the one before. */
function isBroken(line: PageLine, version: PageLine | undefined, part: PageLine, cuts: Cuts): boolean {
  const distance = version ? part.place - version.place : 0
  const word = cutLine(line.node, cuts).list.at(distance === 1 ? -1 : 0)
  return Math.abs(distance) === 1 && cutLine(part.node, cuts).known.has(word!)
}

type WordsOfLines = ReadonlyMap<PageLine, readonly string[]>

/** The words of each line that its other version doesn't have. */
function listOwnWords(lines: Lines, versions: ReadonlyMap<PageLine, PageLine>, cuts: Cuts): WordsOfLines {
  const listed = new Map<PageLine, readonly string[]>()
  for (const line of lines) {
    const version = versions.get(line)
    if (version && htmlOf(version.node) === htmlOf(line.node)) continue
    const known = version && cutLine(version.node, cuts).known
    const { list } = cutLine(line.node, cuts)
    const words = known ? list.filter(word => !known.has(word)) : list
    if (words.length > 0) listed.set(line, words)
  }
  return listed
}

/** Pairs of lines that share half of these words, by their letters. Those that share the most come first. */
function findShared(
  lost: WordsOfLines,
  added: WordsOfLines,
  isEnd: (line: PageLine, part: PageLine) => boolean,
): (readonly [former: PageLine, present: PageLine])[] {
  const shared = new Map<PageLine, Map<PageLine, number>>()
  const places = findPlaces(added)
  for (const [word, line] of findPlaces(lost)) {
    const other = places.get(word)
    if (!line || !other) continue
    const sizes = shared.get(line) ?? new Map<PageLine, number>()
    shared.set(line, sizes.set(other, (sizes.get(other) ?? 0) + word.length))
  }
  const sizeOf = (words: readonly string[]) => words.reduce((size, word) => size + word.length, 0)
  return [...shared]
    .flatMap(([line, sizes]) => [...sizes].map(([other, size]) => ({ pair: [line, other] as const, size })))
    .filter(({ pair: [line, other], size }) => {
      const isWhole = [line, other].some(({ node }) => size === sizeOf(wordsOf(node).list))
      const isMeant = size > SMALL || isWhole || isEnd(line, other)
      return isMeant && size * 2 >= Math.min(sizeOf(lost.get(line)!), sizeOf(added.get(other)!))
    })
    .sort((one, other) => other.size - one.size)
    .map(({ pair }) => pair)
}

/** The line of each word, or null if several have it. */
function findPlaces(lines: WordsOfLines): Map<string, PageLine | null> {
  const places = new Map<string, PageLine | null>()
  for (const [line, words] of lines)
    for (const word of words)
      places.set(word, (places.get(word) ?? line) === line && places.get(word) !== null ? line : null)
  return places
}

/** Code keeps its blanks and line breaks, and is never broken. */
export function isText(node: PageNode): node is PageElement {
  return typeof node === 'object' && isLine(node) && node.name !== 'pre'
}
