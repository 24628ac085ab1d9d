import type { Range } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { countBy, maxBy, sortBy, uniq } from 'lodash-es'
import { findTextPosition, findWords } from './findTextPosition'

/**
 * A search leads to the line in which most of its words stand, or else to the first term that is found at all. Answers
 * all that stand in that line.
 */
export function findWordsInLine(doc: Node, terms: readonly string[]): Range[] {
  const first = terms.map(term => findTextPosition(doc, term)).find(Boolean)
  if (!first) return []
  const start = findLine(doc, terms, first)
  const { parent } = doc.resolve(start)
  if (!parent.isTextblock) return [first]

  const line = doc.type.create(null, parent)
  const places = terms.flatMap(term => findTextPosition(line, term) ?? [])
  const words: Range[] = []
  // One term can be a part of another.
  for (const { from, to } of sortBy(places, ['from', ({ to }) => -to])) {
    if (from >= (words.at(-1)?.to ?? 0)) words.push({ from, to })
  }
  return words.map(({ from, to }) => ({ from: start - 1 + from, to: start - 1 + to }))
}

/** Where the text of that line begins. Of several with as many words it is that of the first term, or the first one. */
function findLine(doc: Node, terms: readonly string[], first: Range): number {
  const startOfLine = ({ from }: Range) => doc.resolve(from).start()
  // "tr" and "tree" are one word of the search, which was not typed to its end.
  const searched = uniq(terms).filter(term => !terms.some(other => other !== term && term.startsWith(other)))
  const lines = searched.flatMap(word => uniq(findWords(doc, word).map(startOfLine)))
  const counts = countBy(lines)
  return maxBy([startOfLine(first), ...sortBy(lines)], line => counts[line] ?? 0)!
}
