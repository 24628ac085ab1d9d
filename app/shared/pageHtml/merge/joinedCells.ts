import { omit } from 'lodash-es'
import { wordsOf } from './alignBlocks'
import { isBlank, type PageElement, type PageNode } from './elements'

/** Marks a place that belongs to the cell beside or above it. Stored pages never have it. */
const mark = 'joined'
type Side = '"left"' | '"up"'

/** No table is as wide. */
const mostColumns = 1000

/**
 * Gives each place of a table a cell, so that its columns can be counted: where a joined cell covers several, the others
 * are marked. `gatherCells` is its reverse. Null if this is no table of the editor.
 */
export function spreadCells(rows: readonly PageElement[]): PageElement[] | null {
  const spread: PageElement[][] = rows.map(() => [])
  for (const [at, row] of rows.entries()) {
    let column = 0
    for (const cell of row.children) {
      if (typeof cell !== 'object' || !/^t[dh]$/.test(cell.name)) return null
      while (spread[at]![column]) column++
      const [width, height] = [readSpan(cell, 'colspan'), Math.min(readSpan(cell, 'rowspan'), rows.length - at)]
      if (column + width > mostColumns) return null
      for (let below = 0; below < height; below++) {
        for (let beside = 0; beside < width; beside++)
          spread[at + below]![column + beside] ??=
            below + beside === 0 ? cell : coveredCell(cell, beside > 0 ? '"left"' : '"up"')
      }
      column += width
    }
  }
  return rows.map((row, at) => {
    const cells = Array.from(spread[at]!, cell => cell ?? { name: 'td', attributes: new Map(), children: [] })
    return cells.length === row.children.length ? row : { ...row, children: cells }
  })
}

export function readSpan({ attributes }: PageElement, span: 'colspan' | 'rowspan'): number {
  return Math.max(1, Number((attributes.get(span) ?? '"1"').slice(1, -1)) || 1)
}

export function coveredCell({ name }: PageElement, side: Side): PageElement {
  return { name, attributes: new Map([[mark, side]]), children: [] }
}

export function isCovered(cell: PageElement | undefined, side?: Side): boolean {
  const found = cell?.attributes.get(mark)
  return found !== undefined && (!side || found === side)
}

/**
 * Joins the cells again that belong together. What somebody wrote meanwhile in one that is covered now stands in the
 * joined cell. Where another row or column came between them, so that they are no rectangle, the others are empty.
 */
export function gatherCells(body: PageNode): PageNode {
  if (typeof body !== 'object' || !body.children.every(row => typeof row === 'object')) return body
  const rows = body.children
  const cells = rows.map(row => [...row.children] as PageElement[])
  if (cells.flat().every(isSingle)) return body

  const gathered = cells.map(() => [] as PageElement[])
  const taken = new Set<PageElement>()
  for (const [at, row] of cells.entries()) {
    for (const [column, cell] of row.entries()) {
      if (taken.has(cell)) continue
      let [width, height] = [1, 1]
      const isRow = (below: PageElement[] | undefined) =>
        isCovered(below?.[column], '"up"') &&
        below!.slice(column + 1, column + width).every(next => isCovered(next, '"left"')) &&
        !isCovered(below![column + width], '"left"')
      if (readSpan(cell, 'colspan') > 1) while (isCovered(row[column + width], '"left"')) width++
      if (readSpan(cell, 'rowspan') > 1) while (isRow(cells[at + height])) height++
      const covered = cells.slice(at, at + height).flatMap(line => line.slice(column, column + width))
      for (const part of covered) taken.add(part)
      gathered[at]!.push(joinPlaces(cell, covered.slice(1), width, height))
    }
  }
  return { ...body, children: rows.map((row, at) => ({ ...row, children: gathered[at]! })) }
}

/** Whether it stands for one place of the table alone. */
export function isSingle(cell: PageElement): boolean {
  return !isCovered(cell) && readSpan(cell, 'colspan') === 1 && readSpan(cell, 'rowspan') === 1
}

function joinPlaces(cell: PageElement, covered: readonly PageElement[], width: number, height: number): PageElement {
  const { colwidth, ...others } = Object.fromEntries(cell.attributes)
  const hasWidths = colwidth?.split(',').length === width
  const attributes = Object.entries({
    ...(width > 1 && { colspan: `"${width}"` }),
    ...(height > 1 && { rowspan: `"${height}"` }),
    ...(hasWidths && { colwidth }),
    ...omit(others, 'colspan', 'rowspan', mark),
  })
  const written = covered.filter(part => !isBlank(part)).flatMap(part => part.children)
  const texts = written.map(line => `${wordsOf(line).text} `)
  const isWritten = (line: PageNode) => texts.some(text => text.startsWith(`${wordsOf(line).text} `))
  const own = written.length > 0 ? cell.children.filter(line => !isBlank(line) && !isWritten(line)) : cell.children
  const children = [...own, ...written]
  const empty: PageElement = { name: 'p', attributes: new Map(), children: [] }
  return { ...cell, attributes: new Map(attributes), children: children.length > 0 ? children : [empty] }
}
