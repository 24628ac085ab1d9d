import { expect, test } from 'vitest'
import type { SidebarNode } from '@/store'
import { findDrop } from './findDrop'
import { orderDropped } from './orderDropped'
import { rowInstead } from './rowInstead'
import { treeRows } from './treeRows'

const node = (id: string, parentId: string | null, type: 'document' | 'folder', expanded = false) =>
  ({ id, parentId, type, expanded, name: id, icon: null, order: 0, clip: null }) as SidebarNode

const nodes = [
  node('page', null, 'document'),
  node('open', null, 'folder', true),
  node('first', 'open', 'document'),
  node('inner', 'open', 'folder'),
  node('hidden', 'inner', 'document'),
  node('last', null, 'document'),
]
const rows = treeRows(parentId => nodes.filter(entry => entry.parentId === parentId))

test('the tree shows what lies in unfolded folders', () => {
  expect(rows.map(({ node: { id }, level, y }) => [id, level, y])).toEqual([
    ['page', 1, 0],
    ['open', 1, 28],
    ['first', 2, 56],
    ['inner', 2, 84],
    ['last', 1, 112],
  ])
})

test.each([
  { dragged: 'last', y: 5, lands: 'before page' },
  { dragged: 'last', y: 20, lands: 'after page' },
  { dragged: 'last', y: 30, lands: 'before open' },
  { dragged: 'last', y: 42, lands: 'inside open' },
  { dragged: 'last', y: 54, lands: 'inside open', why: 'the place below an unfolded folder is in it' },
  { dragged: 'last', y: 110, lands: 'after inner' },
  { dragged: 'page', y: 900, lands: 'after last', why: 'below the tree is its end' },
  { dragged: 'last', y: 900, lands: null, why: 'it is there already' },
  { dragged: 'page', y: 30, lands: null, why: 'it is there already' },
  { dragged: 'open', y: 98, lands: null, why: 'no folder lies in itself' },
])('$dragged dropped at $y lands $lands', ({ dragged, y, lands }) => {
  const drop = findDrop(rows, y, dragged)
  expect(drop && `${drop.place} ${drop.row.node.id}`).toBe(lands)
})

test.each([
  { name: 'the next page', gone: ['page'], active: 'page', next: 'open' },
  { name: 'the page above the last one', gone: ['last'], active: 'last', next: 'inner' },
  { name: 'what follows a folder', gone: ['open', 'first', 'inner'], active: 'open', next: 'last' },
  { name: 'the folder that was closed', gone: ['first', 'inner'], active: 'inner', next: 'open' },
])('when their row goes, the keys go on at $name', ({ gone, active, next }) => {
  const left = rows.filter(({ key }) => !gone.includes(key))
  expect(rowInstead(rows, left, active)?.key).toBe(next)
})

const siblings = (...orders: (number | null)[]) => orders.map((order, index) => ({ id: `s${index}`, order }))

test.each([
  { name: 'into an empty folder', among: siblings(), index: 0, stored: { x: 500 } },
  { name: 'to the end', among: siblings(500, 1500), index: 2, stored: { x: 2000 } },
  { name: 'between two', among: siblings(500, 1000), index: 1, stored: { x: 750 } },
  { name: 'to the front, where 0 would be no order', among: siblings(500), index: 0, stored: { x: -500 } },
  { name: 'where there is no room', among: siblings(500, 500), index: 1, stored: { x: 1000, s1: 1500 } },
  { name: 'among some without an order', among: siblings(null, 1000), index: 2, stored: { s0: 500, x: 1500 } },
])('the order of an entry that is moved $name', ({ among, index, stored }) => {
  expect(Object.fromEntries(orderDropped(among, 'x', index).map(({ id, order }) => [id, order]))).toEqual(stored)
})
