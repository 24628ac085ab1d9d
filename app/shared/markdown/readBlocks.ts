import type { Node } from '@tiptap/pm/model'
import { createId } from '../createId'
import { isList } from '../pageHtml'
import { definitionPattern, formulaStart } from '../pageHtml/patterns'
import { createNode, createParagraph, emptyParagraph, isText } from './pageNodes'
import {
  countHtmlLines,
  delimiterRowPattern,
  headingPattern,
  isBlank,
  indentedPattern,
  listItemPattern,
  needsGapBelowText,
  quotePattern,
  rulePattern,
  setApart,
  startsBlock,
  startsWithLoneTag,
} from './blockStarts'
import type { BlockReading } from './BlockReading'
import { isCodeIndent, readIndentedCode } from './readIndentedCode'
import { readFence, startsCode } from './readFence'
import { openColumnsOf, readList } from './readList'
import { readMath } from './readMath'
import { readTable } from './readTable'
import { takeRoom } from './takeRoom'
import { toParagraphs } from './toParagraphs'

/** What was read from a line and those that belong to it. */
export interface ReadBlocks {
  blocks: Node[]
  /** The index of the line after them. */
  end: number
  /** Of a list: the first line of each item in it. */
  itemStarts?: ItemStart[]
}

export interface ItemStart {
  line: number
  isNested: boolean
}

export interface Span extends ReadBlocks {
  start: number
  /** The line at `end` is empty and only separates these blocks from the next: the page has no paragraph for it. */
  isSeparated: boolean
  /** See `openColumnsOf`. */
  columnsAbove: readonly number[]
}

/**
 * Reads the lines of a page or a quote. Lists, quotes, code and the like take as many lines as belong to them; of all
 * others each is a paragraph.
 */
export function readBlocks(
  lines: readonly string[],
  reading: BlockReading,
  columnsAbove: readonly number[] = [],
): Node[] {
  const blocks: Node[] = []
  const read = reading.pasted?.markText(lines) ?? lines
  for (const span of readSpans(read, reading, columnsAbove)) for (const block of span.blocks) blocks.push(block)
  return blocks
}

/** The same with the lines from which each block was read. */
export function* readSpans(
  lines: readonly string[],
  reading: BlockReading,
  columnsAbove: readonly number[] = [],
): Generator<Span> {
  let columns = columnsAbove
  for (let at = 0; at < lines.length;) {
    const read = readBlockAt(lines, at, columns, reading)
    takeRoom(reading, read.blocks.length)
    const last = read.blocks.at(-1)
    const isSeparated = last !== undefined && isSeparator(lines, read.end, last, reading)
    yield {
      blocks: read.blocks,
      end: read.end,
      itemStarts: read.itemStarts,
      start: at,
      isSeparated,
      columnsAbove: columns,
    }

    if (last && isList(last.type)) columns = openColumnsOf(lines.slice(at, read.end), columns)
    else if (columns.length && !isBesideList(lines[read.end - 1]!)) columns = []
    at = isSeparated ? read.end + 1 : read.end
  }
}

/** Whether the lines below may still belong to a list further up: that ends with a line that is not indented. */
function isBesideList(line: string): boolean {
  return /^(?:\s|$)/.test(line)
}

/**
 * Whether the empty line here only keeps two blocks apart. That is so below a list, a quote or a table, and between a
 * text and a list that would otherwise be read as a part of it. At the end of a page every empty line is a paragraph.
 */
function isSeparator(lines: readonly string[], at: number, above: Node, { pasted }: BlockReading): boolean {
  const isSetApart = setApart.has(above.type.name)
  if ((!isSetApart && !isText(above)) || at >= lines.length || !isBlank(lines[at]!)) return false
  let next = at
  while (next < lines.length && isBlank(lines[next]!)) next++
  return next < lines.length && (isSetApart || (!pasted && needsGapBelowText(lines[next]!)))
}

function readBlockAt(
  lines: readonly string[],
  at: number,
  columns: readonly number[],
  reading: BlockReading,
): ReadBlocks {
  const line = lines[at]!
  if (isBlank(line)) return { blocks: [emptyParagraph()], end: at + 1 }
  if (startsWithLoneTag(line)) return readLiteralLines(lines, at, reading)!
  if (!startsBlock(line)) return readParagraphs(lines, at, columns, reading)

  return (
    (isCode(line, columns, reading) ? readIndentedCode(lines, at, columns) : null) ??
    readHeading(line, at, reading) ??
    (rulePattern.test(line) ? { blocks: [createNode('horizontalRule')], end: at + 1 } : null) ??
    (startsCode(line, lines, at, reading) ? readFence(lines, at) : null) ??
    (formulaStart.test(line) ? readMath(lines, at, reading) : null) ??
    (quotePattern.test(line) && !tooDeepQuote.test(line) ? readQuote(lines, at, reading) : null) ??
    (listItemPattern.test(line) ? readList(lines, at, reading) : null) ??
    readHtmlTable(line, at, reading) ??
    readLiteralLines(lines, at, reading) ??
    readParagraphs(lines, at, columns, reading)
  )
}

function readHtmlTable(line: string, at: number, reading: BlockReading): ReadBlocks | null {
  const table = reading.readHtmlTable?.(line)
  return table ? { blocks: [table], end: at + 1 } : null
}

function readHeading(line: string, at: number, reading: BlockReading): ReadBlocks | null {
  const match = headingPattern.exec(line)
  if (!match) return null
  const text = (match[2] ?? '').replace(/(?:^|[ \t])#+[ \t]*$/, '').replace(/(?<![ \t])[ \t]+$/, '')
  const attributes = { level: match[1]!.length, id: createId() }
  return {
    blocks: [createNode('heading', attributes, reading.readText(text, 'line'))],
    end: at + 1,
  }
}

/** Nobody quotes so often what somebody has quoted. */
const tooDeepQuote = /^(?: {0,4}>){100}/

function readQuote(lines: readonly string[], start: number, reading: BlockReading): ReadBlocks {
  const quoted: string[] = []
  let end = start
  for (; end < lines.length; end++) {
    const line = lines[end]!
    const isQuoted = quotePattern.test(line)
    // "b" belongs to the quote in "> a\nb": its text goes on until a line is empty or begins another block.
    const goesOn =
      !reading.pasted && !isQuoted && !isBlank(line) && isContinued(line, [], reading) && isLineOfText(quoted.at(-1))
    if (!isQuoted && !goesOn) break
    quoted.push(isQuoted ? line.replace(quotePattern, '') : line)
  }
  return { blocks: [createNode('blockquote', { id: createId() }, readBlocks(quoted, reading))], end }
}

function isLineOfText(line: string | undefined): boolean {
  return Boolean(line?.trim()) && !startsBlock(line!)
}

/** HTML blocks and lines such as `[plan]: Plan.md` become paragraphs with their text as it is written. */
function readLiteralLines(lines: readonly string[], start: number, reading: BlockReading): ReadBlocks | null {
  const count = definitionPattern.test(lines[start]!) ? 1 : countHtmlLines(lines, start)
  if (!count) return null
  const end = start + count
  return { blocks: lines.slice(start, end).map(line => createParagraph(reading.readLiteral(line))), end }
}

/** The lines that are read together at most: long texts take far too long, and no bold text goes on over so many. */
export const longestRun = 60

/** Lines of text are read together, since bold text or a link may go on from one to the next. */
function readParagraphs(
  lines: readonly string[],
  start: number,
  columns: readonly number[],
  reading: BlockReading,
): ReadBlocks {
  let end = start
  do {
    if (end + 1 < lines.length && isTableHeader(lines, end)) break
    end++
  } while (
    end < lines.length &&
    end < start + longestRun &&
    !isBlank(lines[end]!) &&
    isContinued(lines[end]!, columns, reading)
  )

  if (end === start) return readTable(lines, start, reading)
  return { blocks: toParagraphs(reading.readText(lines.slice(start, end).join('\n'), 'page')), end }
}

/**
 * Whether the line below a text goes on with it. One that is indented like code does: code begins below an empty line.
 */
function isContinued(line: string, columns: readonly number[], reading: BlockReading): boolean {
  return (
    !startsBlock(line) ||
    isCode(line, columns, reading) ||
    (indentedPattern.test(line) && !startsBlock(line.trimStart()))
  )
}

function isCode(line: string, columns: readonly number[], { pasted }: BlockReading): boolean {
  return !pasted && isCodeIndent(line, columns)
}

/** A header of several columns has a "|" in it. Above "|---|" stands a single one, which may do without. */
function isTableHeader(lines: readonly string[], at: number): boolean {
  const below = lines[at + 1]!
  return delimiterRowPattern.test(below) && (lines[at]!.includes('|') || !/-[ \t:]*\|[ \t:]*-/.test(below))
}
