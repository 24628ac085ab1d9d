/*
 * Checks how two changed states of one table are joined with the state they both came from. Fixed
 * cases write small tables in a shorthand and compare the joined HTML exactly. The last test runs
 * real editor commands on a table with joined cells, twice from the same start, and then looks for
 * lost words, broken tables and values under a wrong heading. One seed drives the whole run, so
 * the same SEED and ROUNDS give the same tables.
 */
import { parseHTML } from 'linkedom'
import type { Node } from '@tiptap/pm/model'
import { EditorState } from '@tiptap/pm/state'
import * as commands from '@tiptap/pm/tables'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml, writePageHtml } from '..'
import { mergeContent } from './mergeContent'

const { CellSelection, TableMap, tableEditing } = commands

/**
 * These must be names of exported table commands, since each is looked up in `commands` by its
 * name.
 */
const changes = [
  'addColumnAfter',
  'addColumnBefore',
  'addRowAfter',
  'addRowBefore',
  'deleteColumn',
  'deleteRow',
  'mergeCells',
  'splitCell',
] as const

/** "a b | 1 2 | 3 _" is a heading with two rows, the last with an empty cell. */
function write(text: string): string {
  const rows = text.split(' | ').map((row, at) => {
    const name = at === 0 ? 'th' : 'td'
    const cells = row.split(' ').map(cell => `<${name}><p>${cell === '_' ? '' : cell}</p></${name}>`)
    return `<tr>${cells.join('')}</tr>`
  })
  return `<table><tbody>${rows.join('')}</tbody></table>`
}

test.each([
  {
    name: 'new rows and a value',
    ours: 'a b | 1 2 | 3 5 | 7 _',
    theirs: 'a b | 1 2 | _ 8 | 3 4',
    merged: ['a b | 1 2 | _ 8 | 3 5 | 7 _'],
  },
  {
    name: 'another heading and a new row',
    ours: 'a new | 1 2 | 3 4',
    theirs: 'a b | 1 2 | 3 4 | 5 6',
    merged: ['a new | 1 2 | 3 4 | 5 6'],
  },
  {
    name: 'values that have changed places and a new row',
    ours: 'a b | 2 1 | 3 4',
    theirs: 'a b | 1 2 | 3 4 | 5 6',
    merged: ['a b | 2 1 | 3 4 | 5 6'],
  },
  {
    name: 'a new column and a new row, which stay apart',
    ours: 'a n b | 1 5 2 | 3 6 4',
    theirs: 'a b | 1 2 | 7 8 | 3 4',
    merged: ['a n b | 1 5 2 | 3 6 4', 'a b | 1 2 | 7 8 | 3 4'],
  },
])('joins $name', ({ ours, theirs, merged }) => {
  // Two entries in `merged` stand for two whole tables, ours directly followed by theirs.
  expect(mergeContent(write('a b | 1 2 | 3 4'), write(ours), write(theirs))).toBe(merged.map(write).join(''))
})

test('a heading that becomes a row keeps what somebody else writes in it', () => {
  const base = write('a b | 1 2')
  // Cells have no attributes here, so "th>" matches both the opening and the closing tags.
  const merged = mergeContent(base, base.replaceAll('th>', 'td>'), write('a bc | 1 2'))
  expect(merged).toBe(write('a bc | 1 2').replaceAll('th>', 'td>'))
})

const table =
  '<table><tbody><tr><th colspan="3"><p>A trip</p></th></tr><tr><th><p>a</p></th><th><p>b</p></th><th><p>c</p></th></tr>' +
  '<tr><td><p>1</p></td><td><p>2</p></td><td><p>3</p></td></tr><tr><td><p>4</p></td><td><p></p></td><td><p>5</p></td></tr>' +
  '<tr><td><p></p></td><td><p>6</p></td><td><p></p></td></tr></tbody></table><p></p>'

function read(html: string): Node {
  return readPageHtml(html, pageSchema(), text => parseHTML(`<html><body>${text}</body></html>`).document.body)
}

/** The letters that stand above, below or in a cell. */
function findHeadings(table: Node, at: number): string[] {
  // Positions in the map count from the start of the table's content, as those of `nodeAt` do.
  const map = TableMap.get(table)
  const { left, right } = map.findCell(at)
  const isHere = (place: number) => place % map.width >= left && place % map.width < right
  // A joined cell fills several places of the map with one position, and the set keeps it once.
  const cells = new Set(map.map.filter((_cell, place) => isHere(place)))
  return [...cells].flatMap(cell =>
    table.nodeAt(cell)!.children.flatMap(({ textContent }) => /^[abc]$/.exec(textContent) ?? []),
  )
}

test('a table with joined cells stays whole, and its values under their headings, while two people change it', () => {
  let seed = Number(process.env.SEED ?? 1)
  // The mask keeps the seed from turning negative, so the answer lies between 0 and `limit` - 1.
  // From seed 1 the next seed is 1103527590, the shift makes it 4310654, and a limit of 3 gives 2.
  const random = (limit: number) => ((seed = (seed * 1103515245 + 12345) & 0x7fffffff) >> 8) % limit

  const change = (html: string, acts: readonly ((typeof changes)[number] | 'write')[], sign: string): string => {
    let state = EditorState.create({ doc: read(html), plugins: [tableEditing()] })
    for (const [count, act] of acts.entries()) {
      const table = state.doc.child(0)
      if (table.type.name !== 'table') break
      const map = TableMap.get(table)
      const cell = map.map[random(map.map.length)]!
      // Who joins a heading with its values has them wherever they want.
      if (/^[abc]/.test(table.nodeAt(cell)!.textContent) && /write|merge/.test(act)) continue
      // `right` and `bottom` are the first column and row after the cell. With `right` 1 in a
      // table of 3 columns, `column` is 0 or 1, so a join reaches at most one column and one row
      // further.
      const { right, bottom } = map.findCell(cell)
      const [column, row] = [Math.min(map.width, right + random(2)) - 1, Math.min(map.height, bottom + random(2)) - 1]
      const last = act === 'mergeCells' ? map.map[row * map.width + column]! : cell
      if (act === 'write') {
        const text = ` ${findHeadings(table, cell).join('+')}:${sign}${count}`
        // The table opens at 0 in the document, so the cell opens at `cell` + 1. Going back over
        // the ends of the cell and its last paragraph leads to the end of the text: for "1" in a
        // cell at 0, whose size is 5, that is 4.
        state = state.apply(state.tr.insertText(text, cell + table.nodeAt(cell)!.nodeSize - 1))
      } else {
        state = state.apply(state.tr.setSelection(CellSelection.create(state.doc, cell + 1, last + 1)))
        commands[act](state, transaction => (state = state.apply(transaction)))
      }
    }
    return writePageHtml(state.doc)
  }

  // One to three acts, of which about one in three writes.
  const someActs = () =>
    Array.from({ length: 1 + random(3) }, () => (random(3) ? changes[random(changes.length)]! : ('write' as const)))
  for (let round = 0; round < Number(process.env.ROUNDS ?? 100); round++) {
    const base = change(table, ['mergeCells', 'mergeCells'], '')
    const [ours, theirs] = [change(base, someActs(), 'o'), change(base, someActs(), 't')]
    const merged = mergeContent(base, ours, theirs)
    const told = [base, ours, theirs, merged].join('\n')
    const page = read(merged)
    // Reading and writing again must change nothing, or the joined HTML has something that the
    // schema does not keep.
    expect(writePageHtml(page), told).toBe(merged)
    for (const word of `${ours}${theirs}`.match(/[abc+]*:[ot]\d/g) ?? []) expect(merged, told).toContain(word)
    for (const found of page.children.filter(({ type }) => type.name === 'table')) {
      const map = TableMap.get(found)
      expect(map.problems, told).toBeNull()
      for (const at of new Set(map.map)) {
        const headings = findHeadings(found, at)
        // A word written under joined headings, such as "a+b:o1", is passed over. A heading also
        // has to stand alone in a paragraph still, as `findHeadings` knows no other.
        for (const [, heading] of found.nodeAt(at)!.textContent.matchAll(/(?:^| )([abc]):/g))
          if (writePageHtml(found).includes(`<p>${heading}</p>`)) expect(headings, told).toContain(heading)
      }
    }
  }
})
