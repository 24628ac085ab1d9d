import { expect, test } from 'vitest'
import { ChangeType } from '@/shared/records'
import type { SyncableService } from '../services/SyncableService'
import { withoutBase } from './afterBackup'
import type { Held } from './Arrival'
import { resolveRow } from './resolveRow'

const service = { tableName: 'documents', keepsRows: true } as SyncableService
const page = (...lines: string[]) => ({ id: 'page', content: lines.map(line => `<p>${line}</p>`).join('') })
const tasks = (...ticked: string[]) => {
  const item = (id: string) =>
    `<li><div data-type="taskItemContent" id="${id}" completed="${ticked.includes(id)}">${id}</div></li>`
  return { id: 'page', content: `<ul>${['tea', 'jam', 'egg'].map(item).join('')}</ul>` }
}
const state = { table: 'documents', key: 'page' }

test.each([
  {
    name: 'others have gone on from a text that was sent without an answer',
    held: { cloudRow: page('one'), sentRows: [page('one', 'two')], state: { ...state, revision: 1 } },
    stored: page('one', 'two', 'five'),
    row: page('one', 'three', 'two four'),
    joined: page('one', 'three', 'two four', 'five'),
  },
  {
    name: 'others have gone on from such a text and typed on a word in its line',
    held: { cloudRow: page('see Osl'), sentRows: [page('see Osl today')], state: { ...state, revision: 1 } },
    stored: page('see Osl today', 'two'),
    row: page('see Oslo today'),
    joined: page('see Oslo today', 'two'),
  },
  {
    name: 'a text was refused, and others have written the same in another line',
    held: {
      cloudRow: page('Ada:', 'Bob:'),
      sentRows: [page('Ada: one', 'Bob:')],
      state: { ...state, revision: 1 },
    },
    stored: page('Ada: one', 'Bob:'),
    row: page('Ada:', 'Bob: one'),
    joined: page('Ada: one', 'Bob: one'),
  },
  {
    name: 'a tick was refused, and others have ticked another task',
    held: { cloudRow: tasks(), sentRows: [tasks('tea')], state: { ...state, revision: 1 } },
    stored: tasks('tea'),
    row: tasks('jam'),
    joined: tasks('tea', 'jam'),
  },
  {
    name: 'the first text was sent without an answer, and the next one was refused',
    held: { sentRows: [page('one two')], state },
    stored: page('one two three'),
    row: page('one'),
    joined: page('one two three'),
  },
  {
    name: 'a backup was put back, and more was written in a line of which nobody knows that the cloud had it',
    held: { cloudRow: page('one'), state: { ...state, revision: null, lost: { revision: 12, start: 10 } } },
    stored: page('one', 'two', 'three five'),
    row: page('one', 'two', 'three'),
    joined: page('one', 'two', 'three five'),
  },
  {
    name: 'a backup was put back, and another device has sent first what both had in a line since',
    held: { cloudRow: page('one'), state: { ...state, revision: 11, lost: { revision: 12, start: 10 } } },
    stored: page('one two three'),
    row: page('one two five'),
    joined: page('one two five three'),
  },
  {
    name: 'a page was deleted, and both devices have kept it with more than is known of its row',
    held: { cloudRow: page('one'), state: { ...state, revision: null } },
    stored: page('one', 'two', 'three five'),
    row: page('one', 'two four', 'three'),
    joined: page('one', 'two four', 'three five'),
  },
  {
    name: 'a page was deleted and kept, and both devices have written on in a line that its last known row lacks',
    held: {
      cloudRow: { ...page('one'), updatedAt: '2026-03-01T09:00:00.000Z' },
      state: { ...state, revision: null },
      edit: {
        ...{ type: ChangeType.UPDATE, key: 'page', fields: ['content'] },
        base: { ...page('one', 'two'), updatedAt: '2026-03-01T09:01:00.000Z' },
      },
    },
    stored: page('one', 'two three'),
    row: page('one', 'two four', 'five'),
    joined: page('one', 'two four three', 'five'),
  },
])('nothing is lost or doubled when $name', ({ held, stored, row, joined }) => {
  const edit = { type: ChangeType.UPDATE, key: 'page', fields: ['content'], base: stored }
  const whole: Held = { id: 'page', read: null, stored, edit, ...held }
  expect(resolveRow(service, withoutBase(whole, row), row, 0).record).toMatchObject(joined)
})
