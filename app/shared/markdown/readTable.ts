import type { Node } from '@tiptap/pm/model'
import { isBlank, startsBlock } from './blockStarts'
import { createNode, createParagraph, createText } from './pageNodes'
import type { ReadBlocks } from './readBlocks'
import type { BlockReading } from './BlockReading'
import { takeRoom } from './takeRoom'
import { toParagraphs } from './toParagraphs'

/** Markdown has no tables without a header, so one that has none in the page is written with an empty one: "| | |". */
const noHeaderPattern = /^\|(?: \|)+$/

/**
 * Short rows are filled up to the width of the table, so that a few kilobytes can stand for a million cells. A table in
 * which more cells than these are missing stays text.
 */
const mostMissingCells = 10_000

/** Reads the header, the line "|---|---|" below it, and the rows. */
export function readTable(lines: readonly string[], start: number, reading: BlockReading): ReadBlocks {
  let end = start + 2
  while (end < lines.length && isRow(lines[end]!, reading)) end++

  const header = lines[start]!
  const alignments = splitCells(lines[start + 1]!).map(alignmentOf)
  const body = lines.slice(start + 2, end).map(splitCells)
  // A row may be longer than the header; nothing of it is dropped.
  const width = body.reduce((widest, cells) => Math.max(widest, cells.length), alignments.length)
  if (body.reduce((missing, cells) => missing + width - cells.length, 0) > mostMissingCells) {
    return { blocks: lines.slice(start, end).map(line => createParagraph([createText(line)])), end }
  }
  while (alignments.length < width) alignments.push(null)

  const rows = body.map(cells => readRow(cells, 'tableCell', alignments, reading))
  if (!rows.length || !noHeaderPattern.test(header))
    rows.unshift(readRow(splitCells(header), 'tableHeader', alignments, reading))
  return { blocks: [createNode('table', null, rows)], end }
}

function isRow(line: string, { pasted }: BlockReading): boolean {
  return pasted ? line.includes('|') : line.trimStart().startsWith('|') || (!isBlank(line) && !startsBlock(line))
}

function readRow(texts: string[], cell: string, alignments: (string | null)[], reading: BlockReading): Node {
  takeRoom(reading, alignments.length)
  const cells = alignments.map((align, at) => {
    const content = toParagraphs(reading.readText(texts[at] ?? '', 'cell'))
    return createNode(cell, { align }, content)
  })
  return createNode('tableRow', null, cells)
}

/** The texts between the "|" of a row. An escaped one, or the one in `[[Plan|mine]]`, separates no cells. */
function splitCells(line: string): string[] {
  const cells = line
    .trim()
    .replace(/\[\[[^[\]|]*[^[\]|\\ ]\|[^[\]|]+\]\]/g, link => link.replace('|', '\\|'))
    .split(/(?<!\\)\|/)
  if (!trimCell(cells[0] ?? '')) cells.shift()
  if (cells.length && !trimCell(cells.at(-1)!)) cells.pop()
  return cells.map(cell => trimCell(cell).replaceAll('\\|', '|'))
}

/** Unlike `trim`, this leaves the spaces that people mean: a cell can hold nothing but one that does not break. */
export function trimCell(text: string): string {
  return text.replace(/^[ \t]+|(?<![ \t])[ \t]+$/g, '')
}

function alignmentOf(cell: string): string | null {
  const [start, end] = [cell.startsWith(':'), cell.endsWith(':')]
  if (start && end) return 'center'
  return end ? 'right' : start ? 'left' : null
}
