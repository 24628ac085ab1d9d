import { sortBy } from 'lodash-es'
import { alignBlocks, isSameTask, wordsOf, type Words } from './alignBlocks'
import {
  htmlOf,
  isBlank,
  isContainer,
  isTask,
  openingOf,
  partsOf,
  readElements,
  taskIdOf,
  type PageElement,
  type PageNode,
} from './elements'
import { listLines } from './listLines'
import { LINE_BREAK, mergeLines } from './mergeLines'

type Blocks = readonly PageNode[]
type Lines = readonly PageElement[]

/** From the first line to the last. */
interface Span {
  first: number
  last: number
}

/**
 * One side may have broken a line in two, or joined two lines, while the other wrote in them. Then all three pages get what
 * both made of these lines, as if they were one in which the breaks are words. Otherwise words would stand there twice.
 */
export function withSameBreaks(pages: readonly Blocks[], onSameWords: () => void): readonly Blocks[] {
  const listed = pages.map(blocks => listLines(blocks))
  const places = new Map(listed.flatMap(lines => [...lines]))
  const [base = [], ...others] = listed.map(lines => [...lines.keys()])
  const sides = others.map(lines => new Side(base, lines))
  const joined = new Map<PageNode, Lines>()
  for (const span of uniteSpans(sides.flatMap(({ breaks }) => breaks.map(({ former }) => former)))) {
    const versions = [base.slice(span.first, span.last + 1), ...sides.map(side => side.versionOf(span))]
    // What only one side has changed needs no help.
    if (new Set(versions.map(lines => lines.map(htmlOf).join(''))).size < 3) continue
    const lines = joinVersions(versions, onSameWords)
    const placeOf = (line?: PageElement) => places.get(line!)
    const canTake = (own: Lines) =>
      own.length > 0 &&
      own.every(line => !joined.has(line) && placeOf(line)?.siblings === placeOf(own[0])?.siblings) &&
      !own.slice(lines.length).some(line => placeOf(line)?.hasLists)
    if (!versions.every(canTake)) continue
    for (const own of versions) {
      const present = lines.map(line => ({
        ...(own.find(former => isSameTask(line, former)) ?? line),
        children: line.children,
      }))
      for (const [at, line] of own.entries())
        joined.set(line, present.slice(at, at === own.length - 1 ? undefined : at + 1))
    }
  }
  return joined.size > 0 ? pages.map(blocks => withLines(blocks, joined)) : pages
}

/** Where the lines of the former page are on one side, and which of them it has broken or joined. */
class Side {
  readonly breaks: { former: Span; present: Span }[] = []
  private readonly places: (number | null)[]

  constructor(
    base: Lines,
    private readonly lines: Lines,
  ) {
    const { versions, insertions } = alignBlocks(base, lines)
    let next = 0
    this.places = versions.map((version, at) => {
      next += insertions[at]!.length
      return version ? next++ : null
    })
    const known = new Set(this.places)
    for (const [at, place] of this.places.entries()) {
      if (place === null || versions[at] === base[at]) continue
      const [former, version] = [base[at]!, lines[place]!]
      const broken = extend(place, lines, at => !known.has(at), isRestOf(former, version))
      const joined = extend(at, base, at => this.places[at] === null, isRestOf(version, former))
      if (broken.first < broken.last || joined.first < joined.last)
        this.breaks.push({ former: joined, present: broken })
    }
  }

  /** With what was written between them. */
  versionOf({ first, last }: Span): Lines {
    const places = this.places.slice(first, last + 1).filter(place => place !== null)
    const spans = this.breaks.flatMap(({ former, present }) =>
      former.first <= last && former.last >= first ? [present.first, present.last] : [],
    )
    const all = [...places, ...spans]
    return all.length > 0 ? this.lines.slice(Math.min(...all), Math.max(...all) + 1) : []
  }
}

/** To the last free lines on both sides that are the rest of this one. Empty and new lines may lie between. */
function extend(
  at: number,
  lines: Lines,
  isFree: (at: number) => boolean,
  isRest: (line: PageElement) => boolean,
): Span {
  const reach = (step: number) => {
    let end = at
    for (let next = at + step; next in lines && isFree(next); next += step) if (isRest(lines[next]!)) end = next
    return end
  }
  return { first: reach(-1), last: reach(1) }
}

/** Tells whether a line has the words that are missing in `part`. A word can have been broken too. */
function isRestOf(whole: PageElement, part: PageElement): (line: PageElement) => boolean {
  const [words, begun] = [wordsOf(whole), wordsOf(part)]
  const missing = words.list.filter(word => !begun.known.has(word))
  const spell = (...all: Words[]) => all.flatMap(({ list }) => list).join('')
  return line => {
    const rest = wordsOf(line)
    if (rest.list.length === 0) return false
    const found = missing.filter(word => rest.known.has(word)).length
    if (found > 0 && found * 2 >= Math.min(missing.length, rest.list.length)) return true
    return [spell(begun, rest), spell(rest, begun)].includes(spell(words))
  }
}

function uniteSpans(spans: Span[]): Span[] {
  const united: Span[] = []
  for (const span of sortBy(spans, 'first')) {
    const previous = united.at(-1)
    if (previous && span.first <= previous.last) previous.last = Math.max(previous.last, span.last)
    else united.push({ ...span })
  }
  return united
}

/** Each line begins with its break, which tells what it is: a line of text, a large heading, or one of the tasks. */
function joinVersions(versions: readonly Lines[], onSameWords: () => void): PageElement[] {
  const elements = new Map(versions.flat().map(line => [keyOf(line), line]))
  const keys = [...elements.keys()]
  const breakBefore = (line: PageElement): PageElement => {
    return { name: LINE_BREAK, attributes: new Map([['of', String(keys.indexOf(keyOf(line)))]]), children: [] }
  }
  const seams = findSeams(versions)
  const [base, ours, theirs] = versions.map(lines =>
    lines.flatMap(line => [breakBefore(line), ...splitWords(line.children, seams)]),
  ) as [PageNode[], PageNode[], PageNode[]]
  const joined: { element: PageElement; children: PageNode[] }[] = []
  const begin = (element: PageElement) => joined.push({ element, children: [] })
  for (const node of readElements(mergeLines(base, ours, theirs, onSameWords))) {
    const key = typeof node === 'object' && node.name === LINE_BREAK ? keys[Number(node.attributes.get('of'))] : null
    if (key) begin(elements.get(key)!)
    // Both have removed the break before it, each with other words.
    else if (joined.length === 0) begin(versions[0]![0]!)
    if (!key) joined.at(-1)!.children.push(node)
  }
  // Only a task that nobody has emptied goes with its words.
  const emptied = new Set(versions.flat().filter(isBlank).map(keyOf))
  return joined
    .map(({ element, children }) => ({ ...element, children }))
    .filter(line => !isTask(line) || !isBlank(line) || emptied.has(keyOf(line)))
}

/** The words that a line break in one version parts, such as "twothree", with the place of the break. */
function findSeams(versions: readonly Lines[]): ReadonlyMap<string, number> {
  const seams = new Map<string, number>()
  for (const lines of versions) {
    for (const [at, line] of lines.slice(1).entries()) {
      const [end, start] = [partsOf(lines[at]!).at(-1), partsOf(line)[0]]
      if (end && start) seams.set(end + start, end.length)
    }
  }
  return seams
}

/** Neighbouring texts are words of their own, so each half of such a word is found in all versions. */
function splitWords(nodes: Blocks, seams: ReadonlyMap<string, number>): Blocks {
  return nodes.flatMap((node): Blocks => {
    if (typeof node === 'object') return [{ ...node, children: splitWords(node.children, seams) }]
    return (node.match(/\s+|\S+/g) ?? []).flatMap(word => {
      const end = seams.get(word)
      return end ? [word.slice(0, end), word.slice(end)] : [word]
    })
  })
}

function keyOf(line: PageElement): string {
  return taskIdOf(line) ?? openingOf(line)
}

function withLines(blocks: Blocks, joined: ReadonlyMap<PageNode, Lines>): Blocks {
  return blocks.flatMap((node): Blocks => {
    if (typeof node === 'string') return [node]
    const [first, ...lists] = node.children
    const lines = node.name === 'li' ? joined.get(first!) : undefined
    if (lines) {
      const below = withLines(lists, joined)
      return lines.map((line, at) => ({ ...node, children: at === lines.length - 1 ? [line, ...below] : [line] }))
    }
    return isContainer(node) ? [{ ...node, children: withLines(node.children, joined) }] : (joined.get(node) ?? [node])
  })
}
