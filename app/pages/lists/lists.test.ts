import { expect, test } from 'vitest'
import type { Document } from '@/shared/records'
import { buildRows, type ListContent } from '@/entities/view/buildRows'
import { assignElements } from './assignElements'
import { findListDrop } from './findListDrop'
import { getNextViableIndex } from './nextRow'
import { placeDropped } from '@/entities/view/placeDropped'
import { sortPages } from '@/entities/view/sortPages'

const page = (id: string, fields: Partial<Document> = {}) =>
  ({ id, title: id, createdAt: '2024-01-01', updatedAt: '2024-01-01', ...fields }) as Document

const status = (id: string | null, collapsed = false) => ({ id, name: id ?? 'No Status', collapsed })

function list(changes: Partial<ListContent> = {}) {
  return buildRows({
    pages: [page('a', { pageStatus: 'todo' }), page('b', { pageStatus: 'todo' }), page('c')],
    sections: [status('todo'), status('done'), status(null, true)],
    sectionOf: ({ pageStatus }) => pageStatus ?? null,
    sort: pages => sortPages(pages, 'list', { sortBy: 'manual' }),
    tasksOf: ({ id }) => (id === 'a' ? ['task'] : []),
    isEditing: false,
    isFiltered: false,
    canAddPages: true,
    ...changes,
  })
}
const seen = (rows: ReturnType<typeof list>) => rows.map(({ key, y }) => `${key} ${y}`)

test('sections hold their pages, the tasks of these, and a place for more', () => {
  expect(seen(list())).toEqual([
    'header 0',
    'section-todo 99',
    'a 146',
    'a-task 178',
    'b 204',
    'todo-adder 236',
    'section-done 276',
    'done-adder 323',
    'section-null 363',
  ])
  expect(list()[0]!.count).toBe(3)
})

test('a list that is narrowed leaves out empty sections and makes room for its filters', () => {
  expect(seen(list({ isFiltered: true })).slice(0, 2)).toEqual(['header 0', 'section-todo 155'])
  expect(seen(list({ isFiltered: true }))).not.toContain('done-adder')
  expect(seen(list({ sections: null, canAddPages: false, pages: [page('c')] }))).toEqual(['header 0', 'c 99'])
})

test.each([
  { sortBy: 'updatedAt', sortDirection: 'desc', order: 'b c a' },
  { sortBy: 'updatedAt', sortDirection: 'asc', order: 'a b c' },
  { sortBy: 'title', sortDirection: 'desc', order: 'c b a' },
] as const)('by $sortBy, $sortDirection: $order', ({ sortBy, sortDirection, order }) => {
  const pages = [page('b', { updatedAt: '2024-02-01' }), page('c', { updatedAt: '2024-02-01' }), page('a')]
  expect(sortPages(pages, 'list', { sortBy, sortDirection }).map(({ id }) => id)).toEqual(order.split(' '))
})

test('titles with numbers are sorted as people count', () => {
  const pages = ['Page 10', 'page 9', 'Page 1'].map(title => page(title))
  const sorted = sortPages(pages, 'list', { sortBy: 'title', sortDirection: 'asc' })
  expect(sorted.map(({ title }) => title)).toEqual(['Page 1', 'page 9', 'Page 10'])
})

test('pages that were moved by hand keep their order, and new ones follow them', () => {
  const pages = [
    page('newest', { createdAt: '2024-03-01' }),
    page('new', { createdAt: '2024-02-01' }),
    page('second', { viewOrder: { list: 900 } }),
    page('first', { viewOrder: { list: -500, other: 9000 } }),
  ]
  const sorted = sortPages(pages, 'list', { sortBy: 'manual', sortDirection: 'desc' })
  expect(sorted.map(({ id }) => id)).toEqual(['first', 'second', 'new', 'newest'])
})

test('an order that is made by dragging stays, whatever else happens to the pages', () => {
  let seed = 5
  const random = (limit: number) => ((seed = (seed * 1103515245 + 12345) & 0x7fffffff) >> 8) % limit
  const options = { sortBy: 'manual' } as const
  for (let round = 0; round < 200; round++) {
    let pages = Array.from('abcdef', id => page(id))
    let wanted = [...'abcdef']
    for (let step = 0; step < 15; step++) {
      const moved = wanted[random(wanted.length)]!
      const others = wanted.filter(id => id !== moved)
      const index = random(wanted.length)
      wanted = others.toSpliced(index, 0, moved)
      const byId = new Map(pages.map(each => [each.id, each]))
      const places = placeDropped(
        others.map(id => byId.get(id)!),
        moved,
        index,
        'list',
      )
      for (const place of places.values()) expect(place).toBeTruthy()
      pages = pages.map(each => (places.has(each.id) ? { ...each, viewOrder: { list: places.get(each.id)! } } : each))
      // A restart brings the pages in any order, and a new page comes last.
      pages.sort(() => random(3) - 1)
      if (random(4) === 0) {
        const id = `new ${step.toString().padStart(2, '0')}`
        pages = [page(id, { createdAt: `2024-02-${10 + step}` }), ...pages]
        wanted.push(id)
      }
      expect(sortPages(pages, 'list', options).map(({ id }) => id)).toEqual(wanted)
    }
  }
})

test('pages that are equal in all else are sorted by their titles', () => {
  const pages = ['b', 'Page 10', 'a', 'Page 9'].map(title => page(title))
  for (const sortBy of ['manual', 'updatedAt', 'createdAt'] as const)
    for (const sortDirection of ['asc', 'desc'] as const)
      expect(sortPages([...pages], 'list', { sortBy, sortDirection }).map(({ id }) => id)).toEqual([
        'a',
        'b',
        'Page 9',
        'Page 10',
      ])
})

test.each([
  { y: 150, dragged: 'c', lands: 'before a' },
  { y: 175, dragged: 'c', lands: 'before b', why: 'the tasks of a page stay with it' },
  { y: 250, dragged: 'c', lands: 'before todo-adder' },
  { y: 300, dragged: 'a', lands: 'in done' },
  { y: 370, dragged: 'a', lands: 'in null' },
  { y: 190, dragged: 'a', lands: null, why: 'it is there already' },
  { y: 20, dragged: 'a', lands: null, why: 'the header takes nothing' },
])('$dragged dropped at $y lands $lands', ({ y, dragged, lands }) => {
  const drop = findListDrop(list(), y, dragged)
  const place = drop?.target ? `before ${drop.target.row.id}` : drop && `in ${drop.sectionId}`
  expect(place).toBe(lands)
})

test.each([
  { from: 'nothing', position: 0, step: 1, to: 'section-todo', why: 'the header is no row to act on' },
  { from: 'nothing', position: 2, step: 1, to: 'a', why: 'the first press only selects' },
  { from: 'a', position: 2, step: 1, to: 'a-task' },
  { from: 'section-todo', position: 1, step: -1, to: 'section-todo' },
  { from: 'section-null', position: 8, step: 1, to: 'section-null' },
  { from: 'a', position: 2, step: 1, jumps: true, to: 'section-done' },
  { from: 'a-task', position: 3, step: -1, jumps: true, to: 'section-todo', why: 'a task has no section of its own' },
  { from: 'gone', position: 40, step: 1, to: 'section-null' },
])('the arrows lead from $from to $to', ({ from, position, step, jumps, to }) => {
  const rows = list()
  expect(rows[getNextViableIndex(rows, from, position, step, jumps)]!.key).toBe(to)
})

test('a row keeps its element, and takes over that of a row that has left', () => {
  const first = assignElements(['a', 'b', 'c'])
  const second = assignElements(['d', 'c', 'a', 'e'], first)
  expect([...second]).toEqual([
    ['d', first.get('b')],
    ['c', first.get('c')],
    ['a', first.get('a')],
    ['e', 3],
  ])
})
