import type { Range } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { findMatches } from './findMatches'

const wordCharacter = /[\p{L}\p{N}]/u
const readAttributes = ['expression', 'alt', 'title', 'href', 'src']

/**
 * Finds the place in a page to which a result of the search leads:
 *
 * 1. where a word begins with the text, so that "cat" does not lead to "concatenate",
 * 2. otherwise where it occurs at all,
 * 3. otherwise the formula, diagram, image or link that contains it in its source or address.
 */
export function findTextPosition(doc: Node, text: string): Range | undefined {
  const matches = findMatches(doc, text)
  const isWord = ({ from }: Range) => !wordCharacter.test(doc.textBetween(from - 1, from))
  return matches.find(isWord) ?? matches[0] ?? findInAttributes(doc, text.toLowerCase())
}

function findInAttributes(doc: Node, text: string): Range | undefined {
  let found: Range | undefined
  doc.descendants((node, pos) => {
    const attributes = [node, ...node.marks].flatMap(({ attrs }) => readAttributes.map(name => attrs[name] as unknown))
    const isHere = attributes.some(value => typeof value === 'string' && value.toLowerCase().includes(text))
    if (isHere) found ??= { from: pos, to: pos + node.nodeSize }
    return !found
  })
  return found
}
