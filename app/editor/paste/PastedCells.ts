import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { EditorState, Plugin, PluginKey, Selection, type Transaction } from '@tiptap/pm/state'
import {
  __clipCells as clipCells,
  __insertCells as insertCells,
  __pastedCells as readCells,
  CellSelection,
  isInTable,
  selectedRect,
  TableMap,
  type Rect,
  type TableRect,
} from '@tiptap/pm/tables'
import { Transform } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { alignmentsOf } from '@/shared/pageHtml/alignmentsOf'
import { alignCells } from '../blocks/alignCells'
import { insertRow } from '../blocks/insertRow'
import { insertBlocks } from '../embeds/insertBlocks'
import { isInList } from '../lists/insertBesideList'
import { asPasted, ownCopy } from './pasting'

type Cells = NonNullable<ReturnType<typeof readCells>>

/**
 * Pastes cells so that no words are lost that stand in a table already. One cell is text, which goes where the caret is.
 * Several take the selected cells, or empty ones. The caret comes to stand behind what was pasted.
 */
export const PastedCells = Extension.create({
  name: 'pastedCells',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('pastedCells'), props: { handlePaste } })],
})

function handlePaste({ state, dispatch }: EditorView, { clipboardData }: ClipboardEvent, slice: Slice): boolean {
  const { tr, selection } = state
  const cells = readCells(slice)
  // A table that has one cell is still a table if it was copied here as a whole.
  const isTable = slice.openStart === 0 && clipboardData?.getData('text/html').includes(ownCopy) === true
  const isOne = cells?.width === 1 && cells.height === 1 && (!isTable || isInTable(state))
  if (!slice.size) return false
  if (selection instanceof CellSelection) fillCells(tr, selectedRect(state), cells ?? toCell(slice, state))
  else if (isOne) tr.replaceSelection(Slice.maxOpen(cells.rows[0]!.firstChild!.content))
  else if (isInTable(state)) {
    if (!cells) return false
    fillCells(tr, selectedRect(state), cells)
  } else if (!insertTable(tr, cells ? toTable(slice, cells) : slice)) return false
  dispatch(asPasted(tr))
  return true
}

/**
 * The cells may have been copied without their table. Spreadsheets don't align the empty ones: what is written there
 * belongs below the numbers, and would in the end outnumber them.
 */
function toTable({ content }: Slice, { rows }: Cells): Slice {
  const { table, tableRow } = content.firstChild!.type.schema.nodes
  const toRow = (cells: Fragment) => tableRow!.create(null, cells)
  const sides = alignmentsOf(table!.create(null, rows.map(toRow)))
  const alignEmpty = (cell: Node, column: number) => {
    return isEmpty(cell) ? cell.type.create({ ...cell.attrs, align: sides[column] }, cell.content) : cell
  }
  const aligned = rows.map(cells => toRow(Fragment.from(cells.content.map(alignEmpty))))
  return new Slice(Fragment.from(table!.create(null, aligned)), 0, 0)
}

/** Inserts a table, or a text that ends with one. */
function insertTable(transaction: Transaction, { content, openStart }: Slice): boolean {
  if (content.lastChild!.type.spec.tableRole !== 'table') return false
  if (content.childCount === 1) insertBlocks(transaction, content.content)
  else if (isInList(transaction.selection.$from)) return false
  else transaction.replaceSelection(new Slice(content, openStart, 0))
  return true
}

/** Text that is pasted over selected cells goes into each of them. */
function toCell(slice: Slice, { schema }: EditorState): Cells {
  const cell = schema.nodes.tableCell!.createAndFill()!
  const filled = new Transform(cell).replace(0, cell.content.size, slice).doc
  return { width: 1, height: 1, rows: [Fragment.from(filled)] }
}

/**
 * Puts the cells into the selected ones, or into those from the caret's on. If words stand there that are not selected,
 * the cells get rows of their own below.
 */
function fillCells(transaction: Transaction, { table, map, tableStart, ...place }: TableRect, cells: Cells): void {
  const { selection } = transaction
  const isSelected = selection instanceof CellSelection
  const width = isSelected ? Math.max(cells.width, place.right - place.left) : cells.width
  const height = isSelected ? Math.max(cells.height, place.bottom - place.top) : cells.height
  const { left, top } = place
  const wanted = { left, top, right: Math.min(left + width, map.width), bottom: Math.min(top + height, map.height) }
  const chosen = new Set(isSelected ? map.cellsInRect(place) : [])
  const isFree = map.cellsInRect(wanted).every(at => chosen.has(at) || isEmpty(table.nodeAt(at)!))
  if (isFree) {
    for (let row = map.height; row < top + height; row++) insertRow(transaction, tableStart, row)
    insert(transaction, tableStart, wanted, clipCells(cells, width, height))
    return
  }
  for (let row = 0; row < cells.height; row++) insertRow(transaction, tableStart, place.bottom + row)
  const column = Math.max(0, Math.min(left, map.width - cells.width))
  insert(transaction, tableStart, { ...place, left: column, top: place.bottom }, cells)
}

function isEmpty({ childCount, firstChild }: Node): boolean {
  return childCount === 1 && firstChild!.isTextblock && firstChild!.content.size === 0
}

/** Inserts the cells and puts the caret behind the last one. The engine would leave them selected. */
function insert(transaction: Transaction, tableStart: number, { left, top }: Rect, cells: Cells): void {
  const place = { left, top, right: left + cells.width, bottom: top + cells.height }
  const table = transaction.doc.nodeAt(tableStart - 1)!
  const state = EditorState.create({ doc: transaction.doc })
  const add = ({ steps }: Transaction) => steps.forEach(step => transaction.step(step))
  insertCells(state, add, tableStart, place, {
    ...cells,
    rows: cells.rows.map((row, at) => likeThoseIn(table, row, place, at)),
  })
  alignCells(transaction, tableStart, place, table)

  const filled = transaction.doc.nodeAt(tableStart - 1)!
  const last = TableMap.get(filled).map[(place.bottom - 1) * TableMap.get(filled).width + place.right - 1]!
  const end = tableStart + last + filled.nodeAt(last)!.nodeSize - 1
  transaction.setSelection(Selection.near(transaction.doc.resolve(end), -1))
}

/** The header of the table stays one, whatever cells are pasted there. */
function likeThoseIn(table: Node, row: Fragment, { left, top }: Rect, at: number): Fragment {
  const map = TableMap.get(table)
  const { tableCell } = table.type.schema.nodes
  return Fragment.from(
    row.content.map((cell, index) => {
      const column = Math.min(left + index, map.width - 1)
      const there = top + at < map.height ? table.nodeAt(map.map[(top + at) * map.width + column]!) : null
      return (there?.type ?? tableCell!).create(cell.attrs, cell.content)
    }),
  )
}
