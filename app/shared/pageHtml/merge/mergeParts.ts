import { cutWord, type Cuts } from './cutWords'
import type { PageElement } from './elements'
import type { Group } from './groupLines'
import type { Match } from './matchLines'
import { findChanges, isBreak, LINE_BREAK, mergeWords, markedWords, type Word } from './mergeLines'
import type { PageLine } from './pageLines'

/** Words of one line after the other. Each line begins with a break. */
interface Text {
  words: Word[]
  /** Of each word. */
  lines: PageLine[]
  starts: Map<PageLine, number>
}

/** What becomes of a line, or of a part of it that the other side has broken off. */
export interface Part {
  /** The line that begins here. */
  line: PageLine
  words: Word[]
}

/**
 * For lines that one side (`winner`) has broken, joined or moved: each of them with what the other side has written in
 * these words, wherever they were then.
 */
export function mergeParts(
  { base, sides, parts: pieces }: Group,
  matches: readonly Match[],
  winner: 0 | 1,
  cuts: Cuts,
  onSameWords?: () => void,
): Map<PageLine, Part[]> {
  const origins = new Map(matches.flatMap(({ versions }) => base.map(line => [versions.get(line), line] as const)))
  const lines = new Map([...base, ...sides.flat()].map(line => [breakBefore(origins.get(line) ?? line), line]))
  const read = (list: readonly PageLine[]): Text => {
    const text: Text = { words: [], lines: [], starts: new Map() }
    const add = (word: Word, line: PageLine) => {
      text.words.push(word)
      text.lines.push(line)
    }
    for (const line of list) {
      text.starts.set(line, text.words.length)
      add({ text: breakBefore(origins.get(line) ?? line), marks: [] }, line)
      for (const word of markedWords((line.node as PageElement).children)) {
        if (cuts.has(word.text)) for (const part of cutWord(word.text, cuts)) add({ ...word, text: part }, line)
        else add(word, line)
      }
    }
    return text
  }
  const former = read(base)
  const [own, other] = [read(sides[winner]), read(sides[1 - winner]!)]

  // Each word of the former lines goes to a place among the winner's, and each of the other side to one of the former.
  const places = settle(former, findWords(former, own, matches[winner]!.versions, pieces[winner]))
  const order = sortPlaces(places)
  const ranks = new Int32Array(order.length)
  for (const [rank, at] of order.entries()) ranks[at] = rank
  const found = new Int32Array(other.words.length).fill(-1)
  for (const [at, place] of findWords(former, other, matches[1 - winner]!.versions, pieces[1 - winner]!).entries())
    if (place >= 0) found[place] = at
  const otherPlaces = settle(other, found)

  const texts = new Map(sides[winner].map(line => [line, [[], [], []] as [Word[], Word[], Word[]]]))
  for (const at of order) texts.get(own.lines[places[at]!]!)![0].push(former.words[at]!)
  for (const [at, word] of own.words.entries()) texts.get(own.lines[at]!)![1 + winner]!.push(word)
  for (const at of sortPlaces(otherPlaces.map(place => ranks[place]!)))
    texts.get(own.lines[places[otherPlaces[at]!]!]!)![2 - winner]!.push(other.words[at]!)

  const neighbours = new Set([former, own, other].flatMap(({ words }) => listNeighbours(words)))
  const merged = new Map<PageLine, Part[]>()
  for (const [line, text] of texts) {
    const [before, ours, theirs] = text.map(words => (words[0] && isBreak(words[0]) ? words.slice(1) : words))
    const parts: Part[] = [{ line, words: [] }]
    for (const word of mergeWords(before!, ours!, theirs!, onSameWords)) {
      const next = isBreak(word) && lines.get(word.text)
      const { words } = parts.at(-1)!
      if (next) parts.push({ line: next, words: [] })
      else if (listNeighbours([...words.slice(-1), word]).every(pair => neighbours.has(pair))) words.push(word)
      else words.push({ text: ' ', marks: [] }, word)
    }
    merged.set(line, parts)
  }
  return merged
}

/** Words without a blank between them. One side may have taken out the blank, and the other the line break. */
function listNeighbours(words: readonly Word[]): string[] {
  const isWord = (word?: Word) => word && !isBreak(word) && word.text.trim() !== ''
  return words.flatMap((word, at) =>
    isWord(word) && isWord(words[at + 1]) ? word.text + '\0' + words[at + 1]!.text : [],
  )
}

function breakBefore({ place }: PageLine): string {
  return `<${LINE_BREAK} of="${place}">`
}

/** For each word of the former lines its place on one side, or -1. */
function findWords(former: Text, present: Text, versions: Match['versions'], parts: Match['parts']): Int32Array {
  const found = new Int32Array(former.words.length).fill(-1)
  const taken = new Uint8Array(present.words.length)
  const pair = (at: number, place: number) => {
    found[at] = place
    taken[place] = 1
  }
  const listFree = ({ lines, starts }: Text, line: PageLine, isFree: (at: number) => boolean): number[] => {
    const free: number[] = []
    for (let at = starts.get(line)! + 1; lines[at] === line; at++) if (isFree(at)) free.push(at)
    return free
  }
  const pairs = [...former.starts.keys()].map(line => [line, versions.get(line)] as const)
  for (const [line, version] of [...pairs, ...parts]) {
    if (!version) continue
    if (versions.get(line) === version) pair(former.starts.get(line)!, present.starts.get(version)!)
    const free = listFree(former, line, at => found[at] === -1)
    const newFree = listFree(present, version, place => taken[place] === 0)
    let [next, newNext] = [0, 0]
    const end = { from: free.length, to: free.length, newTo: newFree.length }
    const changes = findChanges(
      free.map(at => former.words[at]!),
      newFree.map(place => present.words[place]!),
    )
    for (const { from, to, newTo } of [...changes, end]) {
      for (; next < from; next++, newNext++) pair(free[next]!, newFree[newNext]!)
      ;[next, newNext] = [to, newTo]
    }
  }
  return found
}

/** A word that is not found goes with the one before it in its line, or else with the next, or with the line before. */
function settle({ words }: Text, found: Int32Array): Int32Array {
  const places = new Int32Array(found)
  let last = -1
  for (const [at, word] of words.entries()) {
    if (isBreak(word)) last = -1
    else if (places[at] === -1) places[at] = last
    else last = places[at]!
  }
  let next = -1
  for (let at = words.length - 1; at >= 0; at--) {
    if (places[at] === -1) places[at] = next
    next = isBreak(words[at]) ? -1 : places[at]!
  }
  let known = places.find(place => place >= 0) ?? 0
  for (const [at, place] of places.entries()) {
    if (place === -1) places[at] = known
    else known = place
  }
  return places
}

function sortPlaces(places: Int32Array): number[] {
  return Array.from(places.keys()).sort((one, other) => places[one]! - places[other]! || one - other)
}
