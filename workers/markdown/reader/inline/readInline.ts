import type { Mark, Node } from '@tiptap/pm/model'
import { decodeHTMLStrict } from 'entities/decode'
import type { Tokens } from 'marked'
import type { TextPlace } from '@/shared/markdown/BlockReading'
import { createMark, createNode, createText, literal } from '@/shared/markdown/pageNodes'
import { findPictures, isSafeAddress } from '@/shared/pageHtml/patterns'
import type { ConversionContext } from '../../ConversionContext'
import { describeFailure } from '../../describeFailure'
import { readHtmlTag } from './htmlTags'
import { lexInline, type InlineToken } from './lexInline'
import { readImage } from './readImage'
import { readMention } from './readMention'
import { readWikilink } from './readWikilink'

export interface InlineReading {
  place: TextPlace
  context: ConversionContext
  /** Only the blocks are asked for, and their text is left as it is. */
  isOutline?: boolean
}

type Marks = readonly Mark[]

const markup = /[\\`*_~<$[]|==|&[#\w]+;|:\/\/|www\.|\w@\w/i

const escapes = /\\([!-/:-@[-`{-~])/g

export function mayHoldMarkup(text: string): boolean {
  return markup.test(text)
}

/**
 * Reads text with its marks, links and images. What a page cannot hold stays text as it was written, so that it returns
 * to the file unchanged.
 */
export function readInline(text: string, reading: InlineReading): Node[] {
  if (!text) return []
  if (reading.isOutline || !mayHoldMarkup(text) || isFullOfSigns(text)) return [createText(text)]
  const isOnlyEscaped = text.includes('\\') && !mayHoldMarkup(text.replace(escapes, ' '))
  if (isOnlyEscaped) return [createText(text.replace(escapes, '$1'))]
  const parts = splitBySigns(text)
  const nodes: Node[] = []
  for (const part of parts) {
    const tokens = lexInline(part, reading.context.definitions)
    if (parts.length > 1 && leavesManyOpen(tokens)) return [createText(text)]
    nodes.push(...readTokens(tokens, [], reading))
  }
  return nodes
}

/**
 * From each sign of markdown the lexer may look to the end of the text, which would take hours for a data file of a
 * single line. A text with more signs is read in parts.
 */
const MOST_SIGNS = 1000

const signs = '[]*_<!$=~`'

/**
 * Data, or a drawing made of signs. Prose has one among six letters at most. Escaped ones mean nothing, so a text that
 * the writer has escaped is always read.
 */
function isFullOfSigns(text: string): boolean {
  if (text.length <= MOST_SIGNS) return false
  let count = 0
  for (let at = 0; at < text.length; at++) {
    if (text[at] === '\\') at++
    else if (signs.includes(text[at]!)) count++
  }
  return count > MOST_SIGNS && count * 4 > text.length
}

/** A sign that could begin bold text or the like. Where nothing ends it, the lexer has looked through all that follows. */
const opening = /(?:(?<!\*)\*|(?<!\w)_)(?=\S)/g
const MOST_OPEN = 200

function leavesManyOpen(tokens: readonly InlineToken[]): boolean {
  let count = 0
  for (const { type, raw } of tokens) if (type === 'text') count += raw.match(opening)?.length ?? 0
  return count > MOST_OPEN
}

/** Each part ends with a line, or at least with a word, where that is possible. */
function splitBySigns(text: string): string[] {
  if (text.length <= MOST_SIGNS) return [text]
  const parts: string[] = []
  let start = 0
  let count = 0
  for (let index = 0; index < text.length; index++) {
    if (!signs.includes(text[index]!) || ++count <= MOST_SIGNS) continue
    const end = [text.lastIndexOf('\n', index), text.lastIndexOf(' ', index)].find(at => at > start) ?? index - 1
    parts.push(text.slice(start, end + 1))
    start = end + 1
    count = 1
  }
  return [...parts, text.slice(start)]
}

function readTokens(tokens: InlineToken[], marks: Marks, reading: InlineReading): Node[] {
  const nodes: Node[] = []
  for (let at = 0; at < tokens.length; at++) {
    const token = tokens[at]!
    if (token.type === 'html') {
      const element = readHtmlTag(tokens, at, marks, reading, readTokens)
      addNodes(nodes, element?.nodes ?? readHtmlText(token.raw, marks, reading))
      at = element?.end ?? at
    } else {
      const here = isInBrokenLink(tokens, at) ? { ...reading, place: 'line' as const } : reading
      addNodes(nodes, guardToken(token, marks, here) ?? literal(token.raw, marks))
    }
  }
  return nodes
}

/** Texts that touch each other become one: a line can hold a hundred thousand tags that mean nothing. */
function addNodes(nodes: Node[], added: readonly Node[]): void {
  for (const node of added) {
    const last = nodes.at(-1)
    if (node.isText && last?.isText && last.marks === node.marks) {
      nodes[nodes.length - 1] = createText(last.text! + node.text!, node.marks)
    } else {
      nodes.push(node)
    }
  }
}

/**
 * A page cannot hold an image with a link, so `[![a](b)][c]` stays text. That must not change while somebody edits the
 * line `[c]: …`, without which it is no link for a moment.
 */
function isInBrokenLink(tokens: InlineToken[], at: number): boolean {
  if (tokens[at]!.type !== 'image') return false
  const [before, after] = [tokens[at - 1], tokens[at + 1]]
  return before?.type === 'text' && before.raw.endsWith('[') && /^\][[(]/.test(after?.raw ?? '')
}

/**
 * HTML that a page cannot hold, as text. The window draws the images in it all the same, and finds their files by the
 * records that `readImage` makes.
 */
export function readHtmlText(html: string, marks: Marks, { context, isOutline }: InlineReading): Node[] {
  if (!isOutline) for (const { src } of findPictures(html, new Map())) readImage({ href: src, text: '' }, context)
  return literal(html, marks)
}

/** If one token cannot be read it stays text, and the rest of the page is read. */
function guardToken(token: InlineToken, marks: Marks, reading: InlineReading): Node[] | null {
  try {
    return readToken(token, marks, reading)
  } catch (error) {
    reading.context.report(describeFailure(error, token.type, token.raw))
    return null
  }
}

/** Null when a page cannot hold this here, so that it has to stay text. */
function readToken(token: InlineToken, marks: Marks, reading: InlineReading): Node[] | null {
  switch (token.type) {
    case 'text':
      return literal(decode(token.raw), marks)
    case 'escape':
      return literal(token.text, marks)
    case 'strong':
      return readInside(token.tokens, createMark('bold'), marks, reading)
    case 'em':
      return readInside(token.tokens, createMark('italic'), marks, reading)
    case 'del':
      return readInside(token.tokens, createMark('strike'), marks, reading)
    case 'highlight':
      return readInside(token.tokens, createMark('highlight'), marks, reading)
    case 'codespan':
      return literal(codeOf(token.raw, token.text), createMark('code').addToSet(marks))
    case 'math':
      return [createNode('inlineKatex', { expression: token.expression }).mark(marks)]
    case 'wikilink':
      return (
        noteSpelling(readWikilink(token, reading), token, reading)?.map(node =>
          node.isInline ? node.mark(marks) : node,
        ) ?? null
      )
    case 'image': {
      // Called in a list item too, for the record that it makes: the window draws the text as an image and needs its
      // file.
      const nodes = readImage(withPlainTexts(token), reading.context)
      if (nodes?.[0]?.type.name === 'imageComponent') reading.context.addresses?.set(nodes[0], token.href)
      const isText = reading.place === 'line' || reading.context.spellings?.isPictureInText(token.raw)
      return isText ? null : noteSpelling(nodes, token, reading)
    }
    case 'link':
      return readMention(token, reading.context)?.map(node => node.mark(marks)) ?? readLink(token, marks, reading)
    default:
      return null
  }
}

function noteSpelling(nodes: Node[] | null, { raw }: InlineToken, { context }: InlineReading): Node[] | null {
  if (nodes?.[0]) context.spellings?.remember(nodes[0], raw)
  return nodes
}

function readInside(tokens: unknown[] | undefined, mark: Mark, marks: Marks, reading: InlineReading): Node[] {
  return readTokens((tokens ?? []) as InlineToken[], mark.addToSet(marks), reading)
}

function readLink(token: InlineToken & { type: 'link' }, marks: Marks, reading: InlineReading): Node[] | null {
  const { href, title } = withPlainTexts(token)
  if (!isSafeAddress(href)) return null
  const link = createMark('link', { href, title, reference: referenceOf(token) })
  // An image with a link stays text, or the page would lose the link. So does `[![a][b]](c)` while somebody edits the
  // line `[b]: …`, without which there is no image for a moment.
  const nodes = readInside(token.tokens, link, marks, { ...reading, place: 'line' })
  const hasImage = /^!\[[^[\]]*\][[(]/.test(token.text) || token.tokens.some(child => child.type === 'image')
  return nodes.length > 0 && !hasImage ? nodes : null
}

/** The name by which a link refers to its address: "p" in `[my plan][p]` and in `[p]`. */
function referenceOf({ raw }: Tokens.Link): string | null {
  if (!raw.startsWith('[') || !raw.endsWith(']')) return null
  const name = /\]\[([^[\]]+)\]$/.exec(raw)?.[1] ?? raw.replace(/^\[|\](?:\[\])?$/g, '')
  return name.trim().replace(/\s+/g, ' ').toLowerCase()
}

/** "&amp;" and its like stand for their characters in addresses and titles too. */
function withPlainTexts({ href, title, text }: Tokens.Image | Tokens.Link) {
  return { href: decode(href), title: title ? decode(title) : null, text: decode(text) }
}

function decode(text: string): string {
  return text.includes('&') ? decodeHTMLStrict(text) : text
}

/** The lexer turns line breaks in code into blanks. Here they are needed, because each line is a paragraph. */
function codeOf(raw: string, text: string): string {
  if (!raw.includes('\n')) return text
  const fence = /^`+/.exec(raw)![0].length
  return raw.slice(fence, -fence)
}
