import type { Node, Schema } from '@tiptap/pm/model'
import type { Line } from './Line'

const belowHeader = /^(?=.*\|)\s*(?:\|\s*)?:?-+:?\s*(?:\|\s*:?-+:?\s*)*(?:\|\s*)?$/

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

export function readTableLines([header, below, ...others]: readonly Line[], { nodes }: Schema): Node {
  const { table, tableRow, tableHeader, tableCell, paragraph } = nodes
  const alignments = splitCells(below!).map(({ text }) => alignmentOf(text))
  const rows = [header!, ...others].map(splitCells)
  // A row can have more cells than the header. None is dropped.
  const width = Math.max(...rows.map(cells => cells.length))
  const content = rows.map((cells, row) => {
    const type = row === 0 ? tableHeader! : tableCell!
    return Array.from({ length: width }, (_, column) =>
      type.create({ align: alignments[column] ?? null }, paragraph!.create(null, cells[column]?.content)),
    )
  })
  return table!.create(
    null,
    content.map(cells => tableRow!.create(null, cells)),
  )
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
  const escapes = [...text.matchAll(/\\(?=\|)/g)].toReversed()
  return { text, content: escapes.reduce((left, { index }) => left.cut(0, index).append(left.cut(index + 1)), content) }
}

function alignmentOf(signs: string): string | null {
  if (/^:.*:$/.test(signs)) return 'center'
  if (signs.endsWith(':')) return 'right'
  return signs.startsWith(':') ? 'left' : null
}
