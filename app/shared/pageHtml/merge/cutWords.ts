import { wordsOf, type Words } from './alignBlocks'
import type { PageNode } from './elements'

/** Where words were broken, or became one with others, when their lines did: for "onetwo" 3. */
export type Cuts = ReadonlyMap<string, readonly number[]>

/** Letters. What is longer is an address, and is never broken. */
const longest = 100

/** Finds words of a text that begin or end with one that only another text has. */
export function findCuts(texts: readonly (readonly PageNode[])[]): Cuts {
  const known = texts.map(lines => {
    const words = new Set<string>()
    for (const line of lines) for (const word of wordsOf(line).list) words.add(word)
    return words
  })
  const cuts = new Map<string, number[]>()
  for (const words of known) {
    for (const word of words) {
      const others = word.length > longest ? [] : known.filter(other => !other.has(word))
      if (others.length === 0) continue
      const isLost = (part: string) => !words.has(part) && others.some(other => other.has(part))
      const places: number[] = []
      for (let at = 1; at < word.length; at++) if (isLost(word.slice(0, at)) || isLost(word.slice(at))) places.push(at)
      if (places.length > 0) cuts.set(word, places)
    }
  }
  return cuts
}

/** The words of a line, cut where they are in other texts. */
export function cutLine(line: PageNode, cuts: Cuts): Pick<Words, 'list' | 'known'> {
  const words = wordsOf(line)
  if (!words.list.some(word => cuts.has(word))) return words
  const list = words.list.flatMap(word => cutWord(word, cuts))
  return { list, known: new Set(list) }
}

export function cutWord(word: string, cuts: Cuts): string[] {
  const places = cuts.get(word)
  return places ? [0, ...places].map((at, index) => word.slice(at, places[index])) : [word]
}
