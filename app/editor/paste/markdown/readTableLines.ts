import { Fragment, type Node, type Schema } from '@tiptap/pm/model'
import type { Line } from './Line'

const belowHeader = /^(?=.*\|)\s*(?:\|\s*)?:?-+:?\s*(?:\|\s*:?-+:?\s*)*(?:\|\s*)?$/

const MOST_MISSING_CELLS = 10_000

/**
 * The number of lines of the table that begins here, or 0. A table needs a header and a line such as "| --- | --- |"
 * with as many columns.
 */
export function countTableLines(lines: readonly Line[], at: number): number {
  const [header, below] = [lines[at]!, lines[at + 1]]
  if (!header.text.includes('|') || !below || !belowHeader.test(below.text)) return 0
  if (splitCells(header).length !== splitCells(below).length) return 0
  let end = at + 2
  while (lines[end]?.text.includes('|')) end++
  return end - at
}

/** The table, or the lines themselves where one long row would ask for too many cells in all others. */
export function readTableLines(lines: readonly Line[], { nodes }: Schema): Node[] {
  const { table, tableRow, tableHeader, tableCell, paragraph } = nodes
  const [header, below, ...others] = lines
  const alignments = splitCells(below!).map(({ text }) => alignmentOf(text))
  const rows = [header!, ...others].map(splitCells)
  // A row can have more cells than the header. None is dropped.
  const width = rows.reduce((widest, cells) => Math.max(widest, cells.length), 0)
  const missing = rows.reduce((sum, cells) => sum + width - cells.length, 0)
  if (missing > MOST_MISSING_CELLS) return lines.map(({ content }) => paragraph!.create(null, content))
  const content = rows.map((cells, row) => {
    const type = row === 0 ? tableHeader! : tableCell!
    return Array.from({ length: width }, (_, column) =>
      type.create({ align: alignments[column] ?? null }, paragraph!.create(null, cells[column]?.content)),
    )
  })
  const written = content.map(cells => tableRow!.create(null, cells))
  return [table!.create(null, written)]
}

/** Splits a line at "|" and trims the cells. */
function splitCells({ text, content }: Line): Line[] {
  const signs = [...text.matchAll(/(?<!\\)\|/g)].map(({ index }) => index)
  const cells = [...signs, text.length].map((end, at) => {
    const from = at ? signs[at - 1]! + 1 : 0
    const cell = text.slice(from, end)
    const start = from + cell.length - cell.trimStart().length
    return withPlainSigns({ text: cell.trim(), content: content.cut(start, start + cell.trim().length) })
  })
  if (!cells[0]!.text) cells.shift()
  if (cells.length && !cells.at(-1)!.text) cells.pop()
  return cells
}

/** Replaces "\|" by "|": the sign is only escaped within tables. */
function withPlainSigns({ text, content }: Line): Line {
  let from = 0
  const parts = text.split(/\\(?=\|)/).map(part => {
    const plain = content.cut(from, from + part.length)
    from += part.length + 1
    return plain.content
  })
  return { text, content: Fragment.from(parts.flat()) }
}

function alignmentOf(signs: string): string | null {
  if (/^:.*:$/.test(signs)) return 'center'
  if (signs.endsWith(':')) return 'right'
  return signs.startsWith(':') ? 'left' : null
}
