/*
 * Checks that tables stay in order when two people change their rows and columns at once. Tables
 * are written from a shorthand, joined as HTML and read back into the same shorthand, so only the
 * text of the cells and their places count. The fixed cases show single rules, and the last test
 * makes random changes to rows of strings, whose values carry the name of their column so that a
 * misplaced one can be told.
 */
import { expect, test } from 'vitest'
import { mergeContent } from './mergeContent'

/** "a b | 1 2 | 3 _" is a heading with two rows, the last with an empty cell. */
function table(text: string): string {
  const rows = text.split(' | ').map((row, at) => {
    const name = at === 0 ? 'th' : 'td'
    const cells = row.split(' ').map(cell => `<${name}><p>${cell === '_' ? '' : cell}</p></${name}>`)
    return `<tr>${cells.join('')}</tr>`
  })
  return `<table><tbody>${rows.join('')}</tbody></table>`
}

function textOf(html: string): string {
  const rows = html.match(/<tr>.*?<\/tr>/g) ?? []
  // Blanks go too, because a blank separates two cells in the shorthand.
  const textOfRow = (row: string) =>
    [...row.matchAll(/<t[dh][^>]*>(.*?)<\/t[dh]>/g)].map(([, cell]) => cell!.replace(/<[^>]*>| /g, '') || '_')
  return rows.map(row => textOfRow(row).join(' ')).join(' | ')
}

// All start from "a b | 1 2 | 3 4". Where ours removes "a", the 9 that theirs wrote there is new
// to the column and keeps it, while the empty cell in "_ 8" does not.
test.each([
  {
    name: 'a new column and a new row',
    ours: 'a n b | 1 5 2 | 3 6 4',
    theirs: 'a b | 1 2 | 7 8 | 3 4',
    merged: 'a n b | 1 5 2 | 7 _ 8 | 3 6 4',
  },
  {
    name: 'a new row and a new column',
    ours: 'a b | 1 2 | 3 4 | 7 8',
    theirs: 'n a b | _ 1 2 | _ 3 4',
    merged: 'n a b | _ 1 2 | _ 3 4 | _ 7 8',
  },
  {
    name: 'a removed column and a new row without a value in it',
    ours: 'b | 2 | 4',
    theirs: 'a b | 1 2 | 3 4 | _ 8',
    merged: 'b | 2 | 4 | 8',
  },
  {
    name: 'a removed column in which somebody wrote, which stays whole',
    ours: 'b | 2 | 4',
    theirs: 'a b | 1 2 | 9 4',
    merged: 'a b | 1 2 | 9 4',
  },
  { name: 'the same with a row that has gone', ours: 'a | 3', theirs: 'a b | 1 2 | 3 9', merged: 'a b | 3 9' },
  {
    name: 'two new columns',
    ours: 'a n b | 1 5 2 | 3 _ 4',
    theirs: 'a m b | 1 _ 2 | 3 6 4',
    merged: 'a n m b | 1 5 _ 2 | 3 _ 6 4',
  },
  {
    name: 'two empty new columns',
    ours: 'a b _ | 1 2 _ | 3 4 _',
    theirs: 'a b _ | 1 2 _ | 3 4 _ | 5 6 _',
    merged: 'a b _ _ | 1 2 _ _ | 3 4 _ _ | 5 6 _ _',
  },
  {
    name: 'a new column that both have, once',
    ours: 'a b n | 1 2 5 | 3 4 _',
    theirs: 'a b n | 0 2 5 | 3 4 _',
    merged: 'a b n | 0 2 5 | 3 4 _',
  },
  {
    name: 'another heading and a new row',
    ours: 'a new | 1 2 | 3 4',
    theirs: 'a b | 1 2 | 3 4 | 5 6',
    merged: 'a new | 1 2 | 3 4 | 5 6',
  },
  {
    name: 'values that have changed places and a new row',
    ours: 'a b | 2 1 | 3 4',
    theirs: 'a b | 1 2 | 3 4 | 5 6',
    merged: 'a b | 2 1 | 3 4 | 5 6',
  },
])('joins $name', ({ ours, theirs, merged }) => {
  expect(textOf(mergeContent(table('a b | 1 2 | 3 4'), table(ours), table(theirs)))).toBe(merged)
})

test('a heading that becomes a row keeps what somebody else writes in it', () => {
  const base = table('a b | 1 2')
  const merged = mergeContent(base, base.replaceAll('th>', 'td>'), table('a bc | 1 2'))
  expect(merged).toBe(table('a bc | 1 2').replaceAll('th>', 'td>'))
})

test('every value stays under its heading while two people add, remove and fill rows and columns', () => {
  let seed = Number(process.env.SEED ?? 1)
  const random = (limit: number) => ((seed = (seed * 1103515245 + 12345) & 0x7fffffff) >> 8) % limit
  /** Each value names its column: "b7" stands under "b". */
  const change = (base: readonly string[][], sign: string): { rows: string[][]; added: Set<string> } => {
    // The rows are copied because the acts below splice them, and both sides start from the same
    // `base`.
    const rows = base.map(row => [...row])
    // The limit is drawn anew before each pass: the first always runs, and there are at most four.
    for (let count = 0; count < 1 + random(4); count++) {
      // `row` is never 0, so the heading stays first. It can be one past the end, where a new row
      // is appended and nothing is written.
      const [column, row] = [random(rows[0]!.length), 1 + random(rows.length)]
      const value = (heading: string) => `${heading}:${sign}${count}`
      // 4 and 5 write a value, and so do 1 and 3 when only two rows or columns are left to remove
      // from.
      const act = random(6)
      if (act === 0)
        rows.splice(
          row,
          0,
          rows[0]!.map(heading => (random(2) ? value(heading) : '_')),
        )
      else if (act === 1 && rows.length > 2) rows.splice(Math.min(row, rows.length - 1), 1)
      else if (act === 2)
        for (const [at, cells] of rows.entries()) cells.splice(column, 0, at === 0 ? `${sign}${count}` : '_')
      else if (act === 3 && rows[0]!.length > 2) for (const cells of rows) cells.splice(column, 1)
      else if (row < rows.length) rows[row]![column] = value(rows[0]![column]!)
    }
    // Compared at the end, so a value that the same person has overwritten or removed again is not
    // expected later.
    const former = new Set(base.flat())
    return { rows, added: new Set(rows.flat().filter(cell => !former.has(cell))) }
  }
  const write = (rows: readonly string[][]) => rows.map(row => row.join(' ')).join(' | ')
  const base = [
    ['a', 'b', 'c'],
    ['a:1', 'b:1', '_'],
    ['a:2', '_', 'c:2'],
    ['_', '_', '_'],
  ]
  for (let round = 0; round < Number(process.env.ROUNDS ?? 2000); round++) {
    const [ours, theirs] = [change(base, 'o'), change(base, 't')]
    const merged = textOf(mergeContent(table(write(base)), table(write(ours.rows)), table(write(theirs.rows))))
    const told = `${write(ours.rows)}\n${write(theirs.rows)}\n${merged}`
    const [headings = [], ...rows] = merged.split(' | ').map(row => row.split(' '))
    // A column that came in twice would repeat its heading.
    expect(new Set(headings).size, told).toBe(headings.length)
    for (const row of rows) {
      expect(row.length, told).toBe(headings.length)
      // Under "a", the cell "a:o1a:t0" becomes "o1t0", while a stray "b:o1" keeps its colon.
      row.forEach((cell, at) => expect(cell.replaceAll(`${headings[at]}:`, ''), told).not.toContain(':'))
    }
    for (const value of [...ours.added, ...theirs.added]) {
      // The new heading "o1" is looked for among headings alone, since the value "a:o1" contains
      // it too. Part of a cell is enough, as values of both people can share one.
      const places = (value.includes(':') ? rows.flat() : headings).filter(cell => cell.includes(value))
      // None may be lost, even if the other person removed its row or column, and none may be
      // doubled.
      expect(places.length, told).toBe(1)
    }
  }
})
