import type { Mark, Node } from '@tiptap/pm/model'
import { decodeHTMLStrict } from 'entities/decode'
import { createMark, literal } from '@/shared/markdown/pageNodes'
import { isSafeAddress } from '@/shared/pageHtml/patterns'
import type { InlineToken } from './lexInline'
import type { InlineReading } from './readInline'
import { readStoredElement, storedElements } from './readStoredElement'

/** The HTML elements within a line that a page can hold, as marks. All others stay text. */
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
/** Markdown means nothing within these: `<kbd>*</kbd>` is the key "*". */
const rawTags = new Set(['kbd', 'code'])

export function isReadTag(name: string): boolean {
  return name in markOfTag || name === 'span' || name === 'a' || storedElements.has(name)
}

export interface ReadElement {
  nodes: Node[]
  /** The token that closes the element. */
  end: number
}

type ReadTokens = (tokens: InlineToken[], marks: readonly Mark[], reading: InlineReading) => Node[]

/** The element that opens at this token, if a page can hold it without losing a part. `readTokens` reads its content. */
export function readHtmlTag(
  tokens: InlineToken[],
  start: number,
  marks: readonly Mark[],
  reading: InlineReading,
  readTokens: ReadTokens,
): ReadElement | null {
  const tag = tokens[start]!.raw
  if (/^<br *\/?>$/i.test(tag)) return reading.place === 'cell' ? { nodes: literal('\n', marks), end: start } : null

  const name = /^<([a-z][a-z0-9-]*)[ >]/i.exec(tag)?.[1]?.toLowerCase()
  const end = name ? findClosingTag(tokens, start) : -1
  if (!name || end < 0) return null

  const inner = tokens.slice(start + 1, end)
  if (storedElements.has(name)) {
    const node = readStoredElement(tag, name)
    return node && (node.isInline || reading.place !== 'line')
      ? { nodes: [node.isInline ? node.mark(marks) : node], end }
      : null
  }

  const mark = markOf(tag, name)
  // A page cannot hold an image with a link, so both stay text.
  if (!mark || !inner.length || (name === 'a' && inner.some(({ raw }) => /^(?:!\[|<img)/i.test(raw)))) return null
  const innerMarks = mark.addToSet(marks)
  if (!mark.isInSet(innerMarks)) return null
  if (!rawTags.has(name)) return { nodes: readTokens(inner, innerMarks, reading), end }
  const text = inner.map(token => token.raw).join('')
  const isText = inner.every(token => token.type !== 'html')
  return {
    nodes: isText ? literal(decodeHTMLStrict(text), innerMarks) : literal(`${tag}${text}</${name}>`, marks),
    end,
  }
}

function markOf(tag: string, name: string): Mark | null {
  if (name === 'a') return readLinkTag(tag)
  const changed = /^<span class="diff--(added|removed)">$/.exec(tag)?.[1]
  if (changed) return createMark('diff', { diffType: changed })
  const isBare = tag.length === name.length + 2
  return isBare && markOfTag[name] ? createMark(markOfTag[name]) : null
}

/** Null for a link with further attributes, which the page would lose. */
function readLinkTag(tag: string): Mark | null {
  const { href, title = null } =
    /^<a(?: (?:href="(?<href>[^"]+)"|title="(?<title>[^"]+)"|target="_blank"))+>$/i.exec(tag)?.groups ?? {}
  return href && isSafeAddress(decodeHTMLStrict(href))
    ? createMark('link', { href: decodeHTMLStrict(href), title: title && decodeHTMLStrict(title) })
    : null
}

const closingTags = new WeakMap<InlineToken[], ReadonlyMap<number, number>>()

/** The place of the tag that closes the element which opens here, or -1. */
function findClosingTag(tokens: InlineToken[], start: number): number {
  if (!closingTags.has(tokens)) closingTags.set(tokens, pairTags(tokens))
  return closingTags.get(tokens)!.get(start) ?? -1
}

function pairTags(tokens: InlineToken[]): ReadonlyMap<number, number> {
  const pairs = new Map<number, number>()
  const open = new Map<string, number[]>()
  tokens.forEach(({ type, raw }, at) => {
    const [, slash, name = ''] = (type === 'html' && /^<(\/?)([a-z][a-z0-9-]*)/i.exec(raw)) || []
    const places = open.get(name.toLowerCase())
    if (slash && raw.length === name.length + 3 && places?.length) pairs.set(places.pop()!, at)
    else if (!slash && name && places) places.push(at)
    else if (!slash && name) open.set(name.toLowerCase(), [at])
  })
  return pairs
}
