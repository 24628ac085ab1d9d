/*
 * Tests how the tasks and calendar events of old vaults become task items inside pages. The main
 * tests store old records through a test window, run the migration and compare all pages, along
 * with the records that are left. They also cover vaults without old tasks, a dry run and a run
 * that breaks off and is repeated. The last tests call the helpers for grouping task items and
 * converting descriptions directly, on short pieces of HTML.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import type { Vault } from '@/shared/records'
import { TestWindow } from '../../testing/TestWindow'
import { migrationRegistry } from '../migrationRegistry'
import { descriptionToPageContent, isEmptyDescription } from './descriptions'
import { Migrator } from './Migrator'
import { regroupTaskItems } from './regroupTaskItems'
import { uuidFromMd5 } from './uuidFromMd5'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
  const database = await window.controller.vaults.require(vault.id)
  await database.started
})
afterEach(() => window.kill())

type Row = { id: string; [field: string]: unknown }
const saveAll = (table: string, entity: Row[]) =>
  window.ask('database create bulk', { table, payload: { vaultId: vault.id, entity } })
/** Nobody may ask for the tasks of old vaults. */
const saveTasks = (tasks: Row[]) => window.controller.Tasks.saveBulk(vault.id, tasks)
const pages = async (): Promise<Record<string, unknown>> =>
  Object.fromEntries((await window.list(vault.id, 'documents')).map(({ title, content }) => [title as string, content]))
/**
 * The real run goes through the registry, as it would for a vault, while the dry run has to build
 * the `Migrator` itself to pass `true`.
 */
const migrate = async (isDryRun = false) => {
  if (!isDryRun) return migrationRegistry['6.2']!.local!(vault.id, window.controller.context)
  const migrator = new Migrator(vault.id, window.controller.context, true)
  await migrator.initialize()
  await migrator.run()
}
/**
 * `rest` has to bring the `>` that closes the opening tag, after any further attributes:
 * `item('x', '>')` is a task without text.
 */
const item = (id: string, rest: string, completed = false) =>
  `<li><div data-type="taskItemContent" id="${id}" completed="${completed}"${rest}</div></li>`

test('tasks take the place of their placeholders, the others go to their day or to the inbox', async () => {
  const todo = (id: string) => `<vue-todo notification="none" uuid='${id}'></vue-todo>`
  await saveAll('documents', [
    { id: 'page', title: 'Page', content: `<ul><li>${todo('a')}</li></ul><p>See ${todo('a')}${todo('new')}</p>` },
    {
      id: 'plan',
      title: 'Plan',
      content: '<p>Then <inline-event id="e"></inline-event><inline-event id="x"></inline-event></p>',
    },
    { id: 'day', title: 'A day', dailyDoc: '2024-05-10', content: '<p>Slept well</p>' },
  ])
  // `$&` would insert the matched text if it reached `String.replace` as a replacement string, so
  // it has to come out unchanged.
  await saveTasks([
    { id: 'a', text: 'Costs $& more', completed: true, labels: ['#money'], rrule: 'FREQ=DAILY' },
    { id: 'b', text: 'Older', start: { date: '2024-05-10' }, createdAt: '2024-01-01' },
    { id: 'c', text: 'Newer', start: { date: '2024-05-10' }, createdAt: '2024-02-01' },
    { id: 'd', text: 'Some day', description: '<p>Why not</p>' },
  ])
  // Only the first belongs to the vault's own calendar. The second comes from an integration and
  // has to be left alone.
  await saveAll('events', [
    { id: 'e', calendarId: 'velnor', summary: 'Standup', recurrence: ['EXDATE:1', 'RRULE:FREQ=WEEKLY'] },
    { id: 'f', calendarId: 'work', integrationType: 'ics_calendar', integrationId: 'feed', summary: 'Theirs' },
  ])
  await migrate()

  // The label is expected at the end of the text, and the rule as an attribute.
  const money = item('a', ' rrule="FREQ=DAILY">Costs $& more #money', true)
  // Midnight of 10 May 2024 in local time, since months count from 0 and no hour is given.
  const noon = new Date(2024, 4, 10).getTime()
  // The id of the description's page is derived from that of the task, so the test can work it
  // out.
  const link = `<inline-document-link id="${uuidFromMd5('d')}"></inline-document-link>`
  // On the day's page the tasks stand above the existing text, with the later `createdAt` first.
  // The two neighbouring events in `Plan` share one list.
  expect(await pages()).toEqual({
    Page: `<ul>${money}</ul><p>See <ul>${money}</ul>${todo('new')}</p>`,
    Plan: `<p>Then <ul>${item('e', ' rrule="FREQ=WEEKLY">Standup')}${item('x', '>')}</ul></p>`,
    'A day': `<ul>${['c', 'b'].map(id => item(id, ` start="date:${noon}">${id === 'c' ? 'Newer' : 'Older'}`)).join('')}</ul><p>Slept well</p>`,
    Inbox: `<ul>${item('d', `>Some day ${link}`)}</ul>`,
    'Some day': '<p>Why not</p>',
  })
  expect(await window.controller.Tasks.list(vault.id)).toEqual([])
  expect((await window.list(vault.id, 'events')).map(({ id }) => id)).toEqual(['f'])
  expect((await window.list(vault.id, 'projects')).map(({ name }) => name).sort()).toEqual([
    'Task Descriptions',
    'Tasks',
  ])
})

describe('nothing happens', () => {
  // Here the same kind of event stays a record, because there is no old task beside it.
  test('to the calendar of a vault that has no old tasks', async () => {
    await saveAll('events', [{ id: 'e', calendarId: 'velnor', summary: 'Standup' }])
    await migrate()
    expect(await window.list(vault.id, 'events')).toHaveLength(1)
    expect(await pages()).toEqual({})
  })

  test('in a dry run', async () => {
    await saveTasks([{ id: 'a', text: 'Call' }])
    await migrate(true)
    // A dry run still sends its one message to the window, although it writes no page and removes
    // no task.
    expect(window.sentTo('toast sidebar-update')).toHaveLength(1)
    expect([await pages(), await window.list(vault.id, 'projects')]).toEqual([{}, []])
    expect(await window.controller.Tasks.list(vault.id)).toHaveLength(1)
  })
})

test('a run that did not come to its end is finished by the next, without writing a task twice', async () => {
  await saveTasks([{ id: 'a', text: 'Call' }])
  const { Events } = window.controller
  const { deleteBulk } = Events
  // Makes the run break off where it deletes events. The real method has to be back before the
  // second run, which would otherwise fail in the same way.
  Events.deleteBulk = () => Promise.reject(new Error('Crashed'))
  await expect(migrate()).rejects.toThrow('Crashed')
  Events.deleteBulk = deleteBulk
  await migrate()
  // A single item shows that the second run did not add the task again.
  expect(await pages()).toEqual({ Inbox: `<ul>${item('a', '>Call')}</ul>` })
  expect(await window.controller.Tasks.list(vault.id)).toEqual([])
})

const task = '<li><div>a</div></li>'
// Loose items are wrapped together in one list, or join a list that follows directly, keeping
// their order. Items already in a list, nested or not, stay where they are.
test.each([
  {
    name: 'loose tasks get a list',
    html: `<p>1</p>${task}${task}<p>2</p>`,
    grouped: `<p>1</p><ul>${task}${task}</ul><p>2</p>`,
  },
  {
    name: 'those above a list join it',
    html: `${task}<ul>${task}</ul><p></p>`,
    grouped: `<ul>${task}${task}</ul><p></p>`,
  },
  {
    name: 'nested lists stay',
    html: `<ul><li><div>a</div><ul>${task}</ul></li></ul>`,
    grouped: `<ul><li><div>a</div><ul>${task}</ul></li></ul>`,
  },
])('$name', ({ html, grouped }) => {
  expect(regroupTaskItems(html)).toBe(grouped)
})

test('descriptions become pages unless they say nothing', () => {
  // Paragraphs that hold nothing or only a line break count as empty, just like a missing
  // description.
  expect(['<p><br></p><p></p>', '', undefined, '<p>a</p>'].map(isEmptyDescription)).toEqual([true, true, true, false])
  const checkbox = '<label><input type="checkbox"><span></span></label>'
  const description = `<ul data-type="taskList"><li data-checked="true" data-type="taskItem">${checkbox}<div><p>Pack</p></div></li></ul>`
  // The id is not known beforehand, so only its length of 36 characters is checked, that of a
  // UUID. The checkbox markup and the inner paragraph are gone, and `data-checked` has become
  // `completed`.
  expect(descriptionToPageContent({ description })).toMatch(
    /^<ul><li><div data-type="taskItemContent" id="[^"]{36}" completed="true">Pack<\/div><\/li><\/ul>$/,
  )
})
