import type { PageHtml } from '../../records'
import { isContainer, partsOf, readElements, type PageNode } from './elements'
import { isTypedOn } from './mergeLines'

/**
 * Whether a page holds each line that somebody had added to `base`, or written on, in `former`. Then others have gone on
 * from that, whatever they have written around it and into it.
 */
export function holdsAdditions(page: PageHtml, base: PageHtml, former: PageHtml): boolean {
  const [present, before, after] = [page, base, former].map(html => wordsByLine(readElements(html))) as [
    string[][],
    string[][],
    string[][],
  ]
  const known = new Set(before.map(words => words.join(' ')))
  const added = after.filter(words => words.length > 0 && !known.has(words.join(' ')))
  const formerWords = new Set(before.flat())
  // Meanwhile they may have typed on a word that was there before.
  const isSame = (part: string, word: string) => part === word || (formerWords.has(word) && isTypedOn(part, word))
  return added.length > 0 && added.every(words => present.some(line => holdsInOrder(line, words, isSame)))
}

/** The words of each line. */
function wordsByLine(nodes: readonly PageNode[]): string[][] {
  return nodes.flatMap(node =>
    typeof node === 'object' && isContainer(node) ? wordsByLine(node.children) : [partsOf(node)],
  )
}

/** Perhaps with others in between. */
export function holdsInOrder(parts: readonly string[], wanted: readonly string[], isSame = Object.is): boolean {
  let found = 0
  for (const part of parts) if (found < wanted.length && isSame(part, wanted[found]!)) found++
  return found === wanted.length
}
