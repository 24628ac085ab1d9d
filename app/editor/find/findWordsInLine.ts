import type { Range } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { sortBy } from 'lodash-es'
import { findTextPosition } from './findTextPosition'

/** The line to which a search for several words leads is that of the first one. Answers all that stand in it. */
export function findWordsInLine(doc: Node, terms: readonly string[]): Range[] {
  const first = terms.map(term => findTextPosition(doc, term)).find(Boolean)
  if (!first) return []
  const $first = doc.resolve(first.from)
  if (!$first.parent.isTextblock) return [first]

  const line = doc.type.create(null, $first.parent)
  const places = terms.flatMap(term => findTextPosition(line, term) ?? [])
  const words: Range[] = []
  // One term can be a part of another.
  for (const { from, to } of sortBy(places, ['from', ({ to }) => -to])) {
    if (from >= (words.at(-1)?.to ?? 0)) words.push({ from, to })
  }
  return words.map(({ from, to }) => ({ from: $first.before() + from, to: $first.before() + to }))
}
