/*
 * Reads an HTML element within a line into the nodes of a page. It finds the closing token first,
 * then makes an event, raw text, or the result of `readTokens` for the inner tokens with one more
 * mark. Null means that the tag is not taken as an element, so that no attribute or unclosed part
 * is dropped unnoticed.
 */
import type { Mark, Node } from '@tiptap/pm/model'
import { createMark, createNode } from '../../pageNodes'
import type { InlineToken } from './lexInline'
import { literal, readTokens, type InlineReading } from './readInline'

/** HTML in a line that a page can hold; all other HTML stays text. */
const markOfTag: Record<string, string> = {
  b: 'bold',
  strong: 'bold',
  i: 'italic',
  em: 'italic',
  s: 'strike',
  del: 'strike',
  u: 'underline',
  sub: 'subscript',
  sup: 'superscript',
  mark: 'highlight',
  kbd: 'kbd',
  code: 'code',
}
/** Their text is taken as it is written. */
const rawTags = new Set(['kbd', 'code'])

export interface ReadElement {
  nodes: Node[]
  /** The token that closes the element. */
  end: number
}

/** The element that opens at this token, if a page can hold it without losing a part. */
export function readHtmlTag(
  tokens: InlineToken[],
  start: number,
  marks: readonly Mark[],
  reading: InlineReading,
): ReadElement | null {
  const tag = tokens[start]!.raw
  // A break has no closing tag, so it ends at its own token.
  if (/^<br *\/?>$/i.test(tag)) return reading.place === 'page' ? { nodes: literal('\n', marks), end: start } : null

  const name = /^<([a-z][a-z0-9-]*)[ >]/i.exec(tag)?.[1]?.toLowerCase()
  const end = name ? findClosingTag(tokens, start, name) : -1
  if (!name || end < 0) return null

  const inner = tokens.slice(start + 1, end)
  const event = /^<inline-event id="([^"&]+)">$/.exec(tag)?.[1]
  if (event) return { nodes: [createNode('inlineEvent', { id: event })], end }

  const mark = markOf(tag, name)
  if (!mark || !inner.length) return null
  const innerMarks = mark.addToSet(marks)
  // ProseMirror leaves a mark out of the set when one already there excludes it; the element would
  // then lose its meaning.
  if (!mark.isInSet(innerMarks)) return null
  const nodes = rawTags.has(name)
    ? literal(inner.map(token => token.raw).join(''), innerMarks)
    : readTokens(inner, innerMarks, reading)
  return { nodes, end }
}

function markOf(tag: string, name: string): Mark | null {
  const changed = /^<span class="diff--(added|removed)">$/.exec(tag)?.[1]
  if (changed) return createMark('diff', { diffType: changed })
  // "<b>" has the length of its name plus 2. Attributes make the tag longer, and it is refused.
  const isBare = tag.length === name.length + 2
  return isBare && markOfTag[name] ? createMark(markOfTag[name]) : null
}

/**
 * Counts elements of the same name: for "<b><b></b></b>" the depth goes 1, 2, 1, 0, and the last
 * token is the partner.
 */
function findClosingTag(tokens: InlineToken[], start: number, name: string): number {
  let depth = 0
  for (let at = start; at < tokens.length; at++) {
    const { type, raw } = tokens[at]!
    if (type !== 'html') continue
    if (raw.toLowerCase() === `</${name}>` && --depth === 0) return at
    if (new RegExp(`^<${name}[ >]`, 'i').test(raw)) depth++
  }
  return -1
}
