import { addDays } from 'date-fns'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { firstText, type VaultItem } from '@/shared/assistant/VaultItem'
import { toDayKey } from '@/shared/dates'
import { templateOfDay } from '@/shared/pageHtml/templateDates'
import { TestWindow } from '../testing/TestWindow'

const noon = new Date(2026, 2, 4, 12)
const inDays = (days: number) => addDays(new Date(2026, 2, 4), days)
const dayKey = (days: number) => toDayKey(inDays(days))
function task(text: string, day?: number, rule?: string, completed = false): string {
  const start = day === undefined ? '' : ` start="date:${inDays(day).getTime()}"`
  const rrule = rule ? ` rrule="RRULE:FREQ=${rule}"` : ''
  return `<li><div data-type="taskItemContent" id="${text}" completed="${completed}"${start}${rrule}>${text}</div></li>`
}
const is = (operation: string, value: unknown) => ({ operation, value })

let window: TestWindow
beforeEach(async () => {
  vi.useFakeTimers({ now: noon, toFake: ['Date'] })
  window = await TestWindow.open()
})
afterEach(async () => {
  await window.kill()
  vi.useRealTimers()
})

test('what is asked by day or status is what My Day, the calendar and the overdue list show, the nearest first', async () => {
  const { id: vaultId } = await window.createVault()
  const save = (id: string, fields: object) =>
    window.save(vaultId, 'documents', { id, title: id, content: '', ...fields })
  const template = task('pills', -90) + task('bins', 2, 'WEEKLY')
  await save('template', { template: true, content: template })
  await window.save('', 'vaults', { id: vaultId, preferences: { myDayTemplateId: 'template' } })
  for (const day of [5, 3, 1]) await save(`customer ${day}`, { content: task(`offer ${day}`, day) })
  await save('taxes', { content: task('return', -5) + task('undated') })
  await save('chores', {
    content: task('plants', -9, 'DAILY') + task('rent', -8, 'WEEKLY') + task('car', -10, 'WEEKLY'),
  })
  const day = (days: number, fields: object) => save(dayKey(days), { title: '', dailyDoc: dayKey(days), ...fields })
  await day(-8, { content: templateOfDay(template, dayKey(-8)) })
  await day(-3, { content: task('left over'), properties: { recurringExceptions: { completed: ['car'] } } })
  await day(-1, { properties: { recurringExceptions: { completed: ['rent'], deleted: ['plants'] } } })
  await save('shelved', { archived: true, pageStatus: 'todo', start: { date: dayKey(2) } })
  await save('finished', { archived: true, pageStatus: 'done' })
  const event = (summary: string, first: number, end: number, fields = {}) => {
    const dates = { start: { date: dayKey(first) }, end: { date: dayKey(end) } }
    return window.save(vaultId, 'events', { id: summary, summary, calendarId: 'velnor', ...dates, ...fields })
  }
  await event('trip', -1, 3)
  for (const [name, first] of [['yoga', -13] as const, ['choir', 1] as const]) {
    const { id: velnorRecurringId } = await event(name, first, first + 1, { recurrence: ['RRULE:FREQ=WEEKLY'] })
    const originalStartTime = { date: dayKey(1) }
    await event(`no ${name}`, 1, 2, { status: 'cancelled', velnorRecurringId, originalStartTime })
  }
  for (const [id, day] of [['github_Issue/1', 0] as const, ['github_Issue/2', -2] as const]) {
    const issue = { id, type: 'github_Issue', state: 'open', updated_at: addDays(noon, day).toISOString() }
    await window.save(vaultId, 'integrationsData', issue)
  }

  const list = (propertiesMatch: object) =>
    window.ask('database get relevant content', { payload: { vaultId, propertiesMatch } }) as Promise<VaultItem[]>
  const find = async (propertiesMatch: object) => {
    const found = await list(propertiesMatch)
    return found.map(({ id, summary, matchingTasks = [] }) =>
      [
        firstText({ summary, id }, 'summary', 'id'),
        ...matchingTasks.map(({ text, completed }) => (completed ? `${text} ✓` : text)),
      ].join(' '),
    )
  }
  const open = { status: is('neq', 'done') }
  expect(await find({ ...open, start_date: is('gte', 0), end_date: is('lte', 4) })).toEqual([
    'chores plants car',
    '2026-03-04 pills',
    'customer 1 offer 1',
    '2026-03-06 pills bins',
    'customer 3 offer 3',
    'github_Issue/1',
  ])
  expect(await find({ start_date: is('eq', 1) })).toEqual([
    'trip',
    'chores plants',
    'customer 1 offer 1',
    '2026-03-05 pills',
  ])
  expect(await find({ ...open, end_date: is('lte', -1) })).toEqual(['taxes return'])
  expect(await find({ start_date: is('gte', -7), end_date: is('lte', -1) })).toEqual([
    'trip',
    'chores rent ✓ car ✓ plants',
    '2026-03-03',
    '2026-03-01 left over',
    'taxes return',
    'yoga',
    'github_Issue/2',
  ])
  expect(await find({ status: is('eq', 'done') })).toEqual(['chores rent ✓ car ✓', 'finished'])
  expect(await find({ status: is('eq', 'open') })).toEqual([
    'chores plants car rent',
    '2026-03-04 pills',
    'customer 1 offer 1',
    'customer 3 offer 3',
    '2026-03-01 left over',
    'customer 5 offer 5',
    'taxes return undated',
    'github_Issue/1',
    'github_Issue/2',
  ])

  // My Day is still that of the day before.
  vi.setSystemTime(new Date(2026, 2, 5, 1))
  expect(await find({ start_date: is('eq', 0) })).toContain('2026-03-05 pills')
})
