import { addDays } from 'date-fns'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toDayKey } from '@/shared/dates'
import { ChangeType, type Task, type Vault } from '@/shared/records'
import { TestWindow } from '../testing/TestWindow'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
})
afterEach(() => window.kill())

const task = (id: string, text: string, start = 'dateTime:1772618400000', completed = false) =>
  `<li><div data-type="taskItemContent" id="${id}" completed="${completed}" start="${start}">${text}</div></li>`
const save = (content: string) => window.save(vault.id, 'documents', { id: 'page', title: 'Page', content })
const changes = () =>
  (window.sentTo('deviceService notification:updateEvent') as { change: { type: number; key: string } }[]).map(
    ({ change }) => [change.type, change.key],
  )

test('the host hears of tasks as they get, change and lose their time', async () => {
  const [created, updated, deleted] = [1, 2, 3]
  await save(
    task('a', 'Call <strong>Ann &amp; Bo</strong>') + task('b', 'Some day', '') + task('c', 'Pay') + task('d', ''),
  )
  await window.save(vault.id, 'documents', { id: 'plan', title: 'Plan', template: true, content: task('e', 'Pack') })
  await vi.waitFor(() => expect(changes()).toHaveLength(2))
  const [first] = window.sentTo('deviceService notification:updateEvent')
  const start = { dateTime: new Date(1772618400000) }
  expect(first).toMatchObject({ change: { obj: { text: 'Call Ann & Bo', vaultId: vault.id, start } } })

  window.sent.length = 0
  await save(task('a', 'Call Ann &amp; Bo') + task('b', 'Some day', 'date:0') + task('c', 'Pay', undefined, true))
  await vi.waitFor(() => expect(changes()).toHaveLength(2))
  await save(task('a', 'Call Ann', 'dateTime:1') + task('b', 'Some day', 'date:0'))
  await vi.waitFor(() => expect(changes()).toHaveLength(3))
  await window.save(vault.id, 'documents', { id: 'page', archived: true })
  await vi.waitFor(() => expect(changes()).toHaveLength(5))
  expect(changes()).toEqual([
    [created, 'b'],
    [deleted, 'c'],
    [updated, 'a'],
    [deleted, 'a'],
    [deleted, 'b'],
  ])
})

test('after a restart the host hears of all tasks with a time, and then that it may remind', async () => {
  await save(task('a', 'Call') + task('b', 'Some day', '') + task('c', '<inline-event id="x"></inline-event>'))
  await window.kill()
  window = await TestWindow.open(window.disk)
  await vi.waitFor(() =>
    expect(window.sentTo('deviceService notification:schedule')).toMatchObject([
      [{ id: 'a', text: 'Call' }, { id: 'c' }],
    ]),
  )
  await window.quiet()
  const told = window.sent.map(({ to }) => to).filter(to => to.startsWith('deviceService notification'))
  expect(told).toEqual(['schedule', 'initialize'].map(word => `deviceService notification:${word}`))
})

test('the host hears at once how long before a task it shall remind', async () => {
  const setting = { id: 'tasksInCalendarConfig', defaultReminders: [{ method: 'popup', minutes: 30 }] }
  await window.save(vault.id, 'localConfig', setting)
  await window.save(vault.id, 'localConfig', { id: 'sidebarOptions' })
  await vi.waitFor(() =>
    expect(window.sentTo('deviceService notification:updateLocalConfig')).toMatchObject([{ change: [setting] }]),
  )
})

test('how long before a task the vault reminds counts more than what this device has stored', async () => {
  const later = [{ method: 'popup', minutes: 30 }]
  await window.save(vault.id, 'localConfig', { id: 'tasksInCalendarConfig', defaultReminders: later })
  await window.save('', 'vaults', { id: vault.id, preferences: { reminders: { tasksInCalendarConfig: [] } } })
  const told = (defaultReminders: object[]) => ({ change: [{ id: 'tasksInCalendarConfig', defaultReminders }] })
  await vi.waitFor(() =>
    expect(window.sentTo('deviceService notification:updateLocalConfig')).toMatchObject([
      told(later),
      { change: [told([]).change[0], told(later).change[0]] },
    ]),
  )
})

test('the host hears what the template says for days in which nobody has written', async () => {
  const written = `dateTime:${new Date(2024, 0, 1, 7, 30).getTime()}`
  const template = { id: 'plan', title: 'Plan', template: true, content: task('pills', 'Take pills', written) }
  await window.save(vault.id, 'documents', template)
  await window.save('', 'vaults', { id: vault.id, preferences: { myDayTemplateId: 'plan' } })
  const tomorrow = addDays(new Date().setHours(7, 30, 0, 0), 1)
  const told = await vi.waitFor(() => {
    const tasks = window.sentTo('deviceService notification:schedule').flat() as Task[]
    const found = tasks.find(({ start }) => start?.dateTime?.getTime() === tomorrow.getTime())
    expect(found?.text).toBe('Take pills')
    return found!
  })

  const content = task(told.id, 'Take pills', `dateTime:${tomorrow.getTime()}`, true)
  await window.save(vault.id, 'documents', { id: 'day', title: '', dailyDoc: toDayKey(tomorrow), content })
  await vi.waitFor(() => expect(changes()).toEqual([[ChangeType.DELETE, told.id]]))
})
