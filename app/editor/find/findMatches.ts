import type { Range } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { escapeRegExp } from 'lodash-es'

/** The term as it is written, in either case. A match may span formatting, but neither two blocks nor a link. */
export function findMatches(doc: Node, term: string): Range[] {
  if (!term) return []
  const pattern = new RegExp(escapeRegExp(term), 'giu')
  const matches: Range[] = []
  doc.descendants((node, pos) => {
    if (!node.isTextblock) return true
    // What is no text takes one place, as a character that nobody can type into the field.
    const text = node.textBetween(0, node.content.size, null, '\0')
    for (const { 0: found, index } of text.matchAll(pattern)) {
      matches.push({ from: pos + 1 + index, to: pos + 1 + index + found.length })
    }
    return false
  })
  return matches
}
