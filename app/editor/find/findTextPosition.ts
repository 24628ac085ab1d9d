import type { Range } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { findMatches } from './findMatches'

const beginningOfWord = '(?<![\\p{L}\\p{N}])'
const readAttributes = ['expression', 'alt', 'title', 'href', 'src']

/**
 * Finds the place in a page to which a result of the search leads:
 *
 * 1. where a word begins with the text, so that "cat" does not lead to "concatenate",
 * 2. otherwise where it occurs at all,
 * 3. otherwise the formula, diagram, image or link that contains it in its source or address.
 *
 * A number, an amount or a time is found as a whole: "500" in "12.500". Who writes on stands behind it, not in it.
 */
export function findTextPosition(doc: Node, text: string): Range | undefined {
  const match = findWords(doc, text)[0] ?? findMatches(doc, text)[0]
  return match ? withWholeNumber(doc, match) : findInAttributes(doc, text.toLowerCase())
}

/** All places where a word begins with the text. */
export function findWords(doc: Node, text: string): Range[] {
  return findMatches(doc, text, beginningOfWord).filter(({ from }) => !isInNumber(doc, from))
}

function withWholeNumber(doc: Node, { from, to }: Range): Range {
  let [start, end] = [from, to]
  while (isInNumber(doc, start)) start--
  while (isInNumber(doc, end)) end++
  return { from: start, to: end }
}

/** Whether the same number stands on both sides, as in "12|.500", "12.|500" and "8:3|0". */
function isInNumber(doc: Node, position: number): boolean {
  const $position = doc.resolve(position)
  const [start, end] = [Math.max($position.start(), position - 2), Math.min($position.end(), position + 2)]
  const [before, after] = [doc.textBetween(start, position, null, ' '), doc.textBetween(position, end, null, ' ')]
  return /\d$/.test(before) ? /^[.,:/-]?\d/.test(after) : /\d[.,:/-]$/.test(before) && /^\d/.test(after)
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
