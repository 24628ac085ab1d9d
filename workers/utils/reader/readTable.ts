import type { Node } from '@tiptap/pm/model'
import { startsBlock } from '../blockStarts'
import { createNode } from '../pageNodes'
import type { ReadBlocks } from './readBlocks'
import { readInline, type InlineReading } from './inline/readInline'
import { toParagraphs } from './toParagraphs'

/** A table without header cells is written below an empty line of this form. */
const noHeaderPattern = /^\|(?: \|)+$/

/** The line of the header, the line below it, then the rows. */
export function readTable(lines: readonly string[], start: number, reading: InlineReading): ReadBlocks {
  const header = lines[start]!
  const alignments = splitCells(lines[start + 1]!).map(alignmentOf)
  const rows = noHeaderPattern.test(header) ? [] : [readRow(header, 'tableHeader', alignments, reading)]

  let end = start + 2
  for (; end < lines.length && lines[end]!.trim() && !startsBlock(withoutPipe(lines[end]!)); end++) {
    rows.push(readRow(lines[end]!, 'tableCell', alignments, reading))
  }
  return { blocks: [createNode('table', null, rows)], end }
}

function withoutPipe(line: string): string {
  return line.trimStart().startsWith('|') ? 'x' : line
}

function readRow(line: string, cell: string, alignments: (string | null)[], reading: InlineReading): Node {
  const texts = splitCells(line)
  // A row may be longer than its header; nothing of it is dropped.
  const count = Math.max(texts.length, alignments.length)
  const cells = Array.from({ length: count }, (_, at) => {
    const content = toParagraphs(readInline(texts[at] ?? '', { ...reading, place: 'page' }))
    return createNode(cell, { align: alignments[at] ?? null }, content)
  })
  return createNode('tableRow', null, cells)
}

/** The texts between the pipes that are not escaped. */
export function splitCells(line: string): string[] {
  const cells = line.trim().split(/(?<!\\)\|/)
  if (!cells[0]?.trim()) cells.shift()
  if (cells.length && !cells.at(-1)!.trim()) cells.pop()
  return cells.map(cell => cell.trim().replaceAll('\\|', '|'))
}

function alignmentOf(cell: string): string | null {
  const [start, end] = [cell.startsWith(':'), cell.endsWith(':')]
  if (start && end) return 'center'
  return end ? 'right' : start ? 'left' : null
}
