import type { Range } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { escapeRegExp } from 'lodash-es'

/**
 * Finds the term in upper or lower case. A match can be partly bold, but cannot extend over two blocks or a link to a
 * page.
 */
export function findMatches(doc: Node, term: string): Range[] {
  if (!term) return []
  const pattern = new RegExp(escapeRegExp(term), 'giu')
  const matches: Range[] = []
  doc.descendants((node, pos) => {
    if (!node.isTextblock) return true
    // A link or formula counts as one character that cannot be typed, so no match contains it.
    const text = node.textBetween(0, node.content.size, null, '\0')
    for (const { 0: found, index } of text.matchAll(pattern)) {
      matches.push({ from: pos + 1 + index, to: pos + 1 + index + found.length })
    }
    return false
  })
  return matches
}
