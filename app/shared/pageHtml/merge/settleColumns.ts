import { alignBlocks } from './alignBlocks'
import { htmlOf, isBlank, type PageElement } from './elements'
import { coveredCell, isCovered, isSingle, readSpan, spreadCells } from './joinedCells'

/** Base, ours and theirs, or anything that there is of each. */
type Sides<Value> = readonly [base: Value, ours: Value, theirs: Value]

/** A column of the joined table: its index in each of the three, where it is there. */
type Column = Sides<number | undefined>

interface Grid {
  table: PageElement
  rows: readonly PageElement[]
  width: number
}

/** Larger tables are joined row by row alone. */
const mostComparisons = 5_000_000

/**
 * Gives the three states of a table the same columns, so that its rows can be joined cell by cell. One that only one side
 * has added is empty in the others. One that a side has removed is gone, unless the other has written in it. Joined cells
 * are spread over their places, and `gatherCells` joins them again.
 */
export function settleColumns(
  tables: Sides<PageElement>,
  { keepsAll = false }: { keepsAll?: boolean } = {},
): Sides<PageElement> | null {
  const grids = tables.map(readGrid)
  if (!grids.every(grid => grid !== null)) return null
  const [base, ours, theirs] = grids as unknown as Sides<Grid>
  const widest = Math.max(...grids.map(grid => grid.width))
  if (widest * widest * Math.max(base.rows.length, ours.rows.length, theirs.rows.length) > mostComparisons) return null

  const versions = [alignColumns(base, ours), alignColumns(base, theirs)] as const
  const columns = joinColumns([base, ours, theirs], versions, keepsAll)
  const settle = (side: 0 | 1 | 2) => writeGrid([base, ours, theirs], side, columns)
  return [settle(0), settle(1), settle(2)]
}

function readGrid(table: PageElement): Grid | null {
  const [body, ...others] = table.children
  if (typeof body !== 'object' || body.name !== 'tbody' || others.length > 0) return null
  const rows = body.children.filter(row => typeof row === 'object')
  const spread = rows.length === body.children.length ? spreadCells(rows) : null
  if (!spread) return null
  const isPlain = spread.every((row, at) => row === rows[at])
  const plain = isPlain ? table : { ...table, children: [{ ...body, children: spread }] }
  return { table: plain, rows: spread, width: Math.max(0, ...spread.map(row => row.children.length)) }
}

function cellAt(row: PageElement | undefined, column: number | undefined): PageElement | undefined {
  return column === undefined ? undefined : (row?.children[column] as PageElement | undefined)
}

/** What stands in a column, from its heading down. Empty cells are "". */
function listTexts({ rows }: Grid, column: number): string[] {
  return rows.map(row => {
    const cell = cellAt(row, column)
    return !cell || isBlank(cell) ? '' : cell.children.map(htmlOf).join('')
  })
}

/** Without the cells that several columns share: the heading is the first that a column has for itself. */
function listOwnTexts(grid: Grid, column: number): string[] {
  return listTexts(grid, column).filter((_text, at) => {
    const cell = cellAt(grid.rows[at], column)
    return !cell || (!isCovered(cell, '"left"') && readSpan(cell, 'colspan') === 1)
  })
}

/** For each column of the former table the one that it is now. They keep their order. */
function alignColumns(base: Grid, side: Grid): (number | undefined)[] {
  const [former, present] = [base, side].map(grid =>
    Array.from({ length: grid.width }, (_column, at) => listOwnTexts(grid, at)),
  ) as [string[][], string[][]]
  const versions: (number | undefined)[] = former.map(() => undefined)
  const isSame = (at: number, next: number) => former[at]!.join('\n') === present[next]!.join('\n')
  let [start, end, newEnd] = [0, former.length, present.length]
  while (start < Math.min(end, newEnd) && isSame(start, start)) versions[start] = start++
  while (start < Math.min(end, newEnd) && isSame(end - 1, newEnd - 1)) versions[--end] = --newEnd
  const found = alignTexts(former.slice(start, end), present.slice(start, newEnd))
  for (const [at, version] of found.entries()) if (version !== undefined) versions[start + at] = start + version
  return versions
}

function alignTexts(former: string[][], present: string[][]): (number | undefined)[] {
  const likeness = former.map(column => present.map(compareColumns(column)))
  // The best that can be made of the columns from these two on.
  const best = Array.from({ length: former.length + 1 }, () => new Float64Array(present.length + 1))
  for (let at = former.length - 1; at >= 0; at--) {
    for (let next = present.length - 1; next >= 0; next--) {
      const pair = likeness[at]![next]!
      const paired = pair > 0 ? pair + best[at + 1]![next + 1]! : 0
      best[at]![next] = Math.max(paired, best[at + 1]![next]!, best[at]![next + 1]!)
    }
  }
  const versions: (number | undefined)[] = former.map(() => undefined)
  for (let [at, next] = [0, 0]; at < former.length && next < present.length;) {
    const pair = likeness[at]![next]!
    if (pair > 0 && best[at]![next] === pair + best[at + 1]![next + 1]!) versions[at++] = next++
    else if (best[at]![next] === best[at]![next + 1]) next++
    else at++
  }
  return versions
}

/**
 * Answers how much another column is like this one, or 0 where it is another one. The heading counts as much as all that
 * stands below it. Somebody may have filled an empty column.
 */
function compareColumns(column: readonly string[]): (other: readonly string[]) => number {
  const texts = new Set(column.filter(Boolean))
  const [heading = ''] = column
  return other => {
    const filled = other.filter(Boolean)
    if (texts.size === 0) return filled.length === 0 ? 0.2 : 0.1
    const shared = filled.filter(text => texts.has(text)).length
    const [otherHeading = ''] = other
    const isSameHeading = heading !== '' && heading === otherHeading
    const isWrittenOn = heading !== '' && otherHeading !== '' && isBegun(heading, otherHeading)
    if (isSameHeading || isWrittenOn) return shared + column.length
    return shared * 2 >= Math.min(texts.size, filled.length) ? shared : 0
  }
}

/** "Pri" and "Price" */
function isBegun(text: string, other: string): boolean {
  const [one, longer] = [text, other].map(html => html.replace(/<[^<>]*>/g, '')).sort((a, b) => a.length - b.length)
  return one !== '' && longer!.startsWith(one!)
}

function joinColumns(
  grids: Sides<Grid>,
  [ours, theirs]: readonly [(number | undefined)[], (number | undefined)[]],
  keepsAll: boolean,
): Column[] {
  const [base, our, their] = grids
  const columns: Column[] = []
  let [ourNext, theirNext] = [0, 0]
  const addNew = (ourEnd: number, theirEnd: number) => {
    const added = Array.from({ length: ourEnd - ourNext }, (_column, at) => ourNext + at)
    const known = new Map(added.map(column => [listTexts(our, column).join('\n'), column]))
    const same = new Map<number, number>()
    const others: Column[] = []
    for (let column = theirNext; column < theirEnd; column++) {
      const texts = listTexts(their, column)
      const twin = texts.some(Boolean) ? known.get(texts.join('\n')) : undefined
      if (twin === undefined || same.has(twin)) others.push([undefined, undefined, column])
      else same.set(twin, column)
    }
    columns.push(...added.map(column => [undefined, column, same.get(column)] as const), ...others)
  }
  for (let column = 0; column < base.width; column++) {
    const [here, there] = [ours[column], theirs[column]]
    addNew(here ?? ourNext, there ?? theirNext)
    ourNext = here === undefined ? ourNext : here + 1
    theirNext = there === undefined ? theirNext : there + 1
    const isKept =
      here === undefined
        ? there !== undefined && hasNewTexts(base, column, their, there)
        : there !== undefined || hasNewTexts(base, column, our, here)
    if (isKept || keepsAll) columns.push([column, here, there])
  }
  addNew(our.width, their.width)
  return columns
}

function hasNewTexts(base: Grid, column: number, side: Grid, version: number): boolean {
  const former = new Set(listTexts(base, column))
  return listTexts(side, version).some(text => text && !former.has(text))
}

/** The table of one side with all these columns. */
function writeGrid(grids: Sides<Grid>, side: 0 | 1 | 2, columns: readonly Column[]): PageElement {
  const { table, rows } = grids[side]
  const isWhole = rows.every(row => row.children.length === columns.length)
  if (isWhole && columns.every((column, at) => column[side] === at)) return table
  const formerRows = findFormerRows(grids, side, columns)
  const written = rows.map((row, at) => {
    const isHeading = row.children.every(cell => (cell as PageElement).name === 'th')
    const children = columns.map(column => {
      const former = formerRows ? cellAt(formerRows.get(at), column[0]) : undefined
      return cellAt(row, column[side]) ?? former ?? emptyCell(isHeading ? 'th' : 'td', grids, column)
    })
    // A column that was added within a joined cell becomes a part of it.
    for (let place = children.length - 2; place > 0; place--) {
      const isNew = !cellAt(row, columns[place]![side]) && isBlank(children[place]!)
      if (isNew && isCovered(children[place + 1], '"left"')) children[place] = coveredCell(children[place]!, '"left"')
    }
    return { ...row, children }
  })
  return { ...table, children: [{ ...(table.children[0] as PageElement), children: written }] }
}

/** As wide as the others of its column, and aligned like them. */
function emptyCell(name: string, grids: Sides<Grid>, column: Column): PageElement {
  const side = column.findLastIndex(at => at !== undefined)
  const cells = grids[side]!.rows.map(row => cellAt(row, column[side]))
  const model = cells.findLast(cell => cell && isSingle(cell))
  return {
    name,
    attributes: model?.attributes ?? new Map(),
    children: [{ name: 'p', attributes: new Map(), children: [] }],
  }
}

/** The former version of each row, if this side has removed a column that stays. */
function findFormerRows(
  grids: Sides<Grid>,
  side: 0 | 1 | 2,
  columns: readonly Column[],
): Map<number, PageElement> | null {
  if (columns.every(column => column[0] === undefined || column[side] !== undefined)) return null
  const shared = columns.filter(column => column[0] !== undefined && column[side] !== undefined)
  const readShared = (from: 0 | 1 | 2): PageElement[] =>
    grids[from].rows.map(row => ({ ...row, children: shared.flatMap(column => cellAt(row, column[from]) ?? []) }))
  const [former, present] = [readShared(0), readShared(side)]
  const { versions } = alignBlocks(former, present)
  const found = new Map<number, PageElement>()
  // A row that was not changed is answered as it was.
  let next = 0
  for (const [at, version] of versions.entries()) {
    if (!version) continue
    const place = present.findIndex(
      (row, index) => index >= next && (row === version || htmlOf(row) === htmlOf(version)),
    )
    if (place < 0) continue
    found.set(place, grids[0].rows[at]!)
    next = place + 1
  }
  return found
}
