import { format } from 'date-fns'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { formatInstanceDate } from '@/shared/dates'
import { namePlaceholder } from '@/shared/pageHtml/namePlaceholders'
import { ChangeType, type CalendarEvent, type ChangeRecord, type Integration, type Task } from '@/shared/records'
import { type DueReminder, NotificationManager } from './NotificationManager'
import type { Remindable } from './VaultReminders'

const DAY = 86_400_000
const vaultId = 'vault'
let rung: string[]
let manager: NotificationManager

const ring = ({ id, body }: DueReminder) =>
  rung.push(`${format(Date.now(), 'MMM d HH:mm')} ${id}: ${body.replace(/\s/g, ' ')}`)

/** Days count from the first of January, a Monday. */
const at = (day: number, hour = 9) => ({ date: null, dateTime: new Date(2029, 0, day, hour), timeZone: null })
const task = (id: string, fields: Partial<Task>): Task => ({ id, vaultId, text: id, completed: false, ...fields })
const event = (id: string, fields: Partial<CalendarEvent>): CalendarEvent => ({
  id,
  vaultId,
  summary: id,
  calendarId: 'velnor',
  ...fields,
})

const declined = { attendees: [{ email: 'me@example.org', self: true, responseStatus: 'declined' as const }] }

function change<Row extends { id: string }>(type: ChangeType, row: Row): ChangeRecord<Row> {
  const isDeleted = type === ChangeType.DELETE
  return { type, key: row.id, obj: isDeleted ? null : row, oldObj: isDeleted ? row : null, table: '', source: null }
}
const update = (record: Remindable) => manager.updateEvent(vaultId, change(ChangeType.UPDATE, record))
const remove = (record: Remindable) => manager.updateEvent(vaultId, change(ChangeType.DELETE, record))

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2029, 0, 1) })
  // A fixed zone: to look for another one in every minute of forty days would take long.
  vi.stubEnv('TZ', new Intl.DateTimeFormat().resolvedOptions().timeZone)
  rung = []
  manager = new NotificationManager(ring)
  manager.initialize(vaultId, [], [])
})
afterEach(() => void vi.useRealTimers())

test('a task says the present name of the event that it mentions', () => {
  const titles: string[] = []
  manager = new NotificationManager(({ title }) => titles.push(title))
  manager.initialize(vaultId, [], [])
  manager.scheduleEvents([
    event('lunch', { summary: 'Lunch', start: at(9) }),
    task('a', { text: `cook for ${namePlaceholder('lunch', 'event')}`, start: at(1) }),
  ])
  update(event('lunch', { summary: 'Brunch', start: at(9) }))
  vi.advanceTimersByTime(DAY)
  expect(titles).toEqual(['cook for Brunch'])
})

test('forty days ring every reminder once, and none that was moved, done or cancelled', { timeout: 30_000 }, () => {
  const weekly = ['RRULE:FREQ=WEEKLY']
  manager.scheduleEvents([
    task('far', { start: at(39, 12) }),
    task('done', { start: at(2) }),
    task('moved', { start: at(2) }),
    task('all day', { start: at(2) }),
    task('cut out', { start: at(4), page: 'a' }),
    task('rent', { start: at(3, 8), rrule: 'FREQ=WEEKLY;INTERVAL=2' }),
    task('rent__2029-01-17', { completed: true, recurrentId: 'rent__2029-01-17' }),
    event('left out', { velnorRecurringId: 'team', originalStartTime: at(8), status: 'cancelled' }),
    event('team', { start: at(1), recurrence: weekly }),
    event('birthday', { start: { date: new Date(1990, 0, 20), dateTime: null }, recurrence: ['RRULE:FREQ=YEARLY'] }),
    event('ended', { start: at(1), recurrence: weekly }),
    event('deleted', { start: at(1), recurrence: weekly }),
  ])
  update(task('done', { start: at(2), completed: true }))
  update(task('moved', { start: at(90) }))
  update(task('all day', { start: { date: new Date(2029, 0, 2), dateTime: null, timeZone: null } }))
  update(task('cut out', { start: at(4), page: 'b' }))
  remove(task('cut out', { page: 'a' }))
  update(event('ended', { start: at(1), recurrence: weekly, status: 'cancelled' }))
  remove(event('deleted', {}))
  update(event('later', { velnorRecurringId: 'team', originalStartTime: at(15), start: at(16, 14) }))
  update(event('declined', { ...declined, velnorRecurringId: 'team', originalStartTime: at(36), start: at(36) }))
  update(event('much later', { velnorRecurringId: 'team', originalStartTime: at(29), start: at(200) }))

  vi.advanceTimersByTime(40 * DAY)
  expect(rung).toEqual([
    'Jan 1 08:50 team: Starts in 10 minutes',
    'Jan 3 07:50 rent: Due in 10 minutes',
    'Jan 4 08:50 cut out: Due in 10 minutes',
    'Jan 16 13:50 later: Starts in 10 minutes',
    'Jan 22 08:50 team: Starts in 10 minutes',
    'Jan 31 07:50 rent: Due in 10 minutes',
    'Feb 8 11:50 far: Due in 10 minutes',
  ])
})

test('a task whose reminder would be past rings once, at its hour', () => {
  const soon = { date: null, dateTime: new Date(2029, 0, 1, 0, 2), timeZone: null }
  update(task('oven', { start: at(9) }))
  update(task('oven', { start: soon }))
  update(task('oven', { start: soon, text: 'check the oven' }))
  vi.advanceTimersByTime(DAY / 24)
  update(task('oven', { start: soon, text: 'checked the oven' }))
  vi.advanceTimersByTime(DAY)
  expect(rung).toEqual(['Jan 1 00:02 oven: Due now'])
})

test('a task that has rung keeps silent at its hour, whatever is changed in it or in the settings', () => {
  const reminders = (...minutes: number[]) =>
    manager.updateLocalConfig(vaultId, [
      { id: 'tasksInCalendarConfig', defaultReminders: minutes.map(before => ({ method: 'popup', minutes: before })) },
    ])
  const callAt = (day: number) => update(task('call', { start: at(day), text: `call ${Date.now()}` }))
  const until = (day: number, hour: number, minute: number) =>
    vi.advanceTimersByTime(new Date(2029, 0, day, hour, minute).getTime() - Date.now())
  callAt(1)
  until(1, 8, 55)
  callAt(1)
  reminders(10)
  until(2, 0, 0)

  // Not rung yet: the new reminder would be past.
  callAt(2)
  until(2, 8, 45)
  reminders(30)
  until(3, 0, 0)

  reminders(0, 10)
  callAt(3)
  until(3, 8, 55)
  callAt(3)
  until(4, 0, 0)
  expect(rung).toEqual([
    'Jan 1 08:50 call: Due in 10 minutes',
    'Jan 2 09:00 call: Due now',
    'Jan 3 08:50 call: Due in 10 minutes',
    'Jan 3 09:00 call: Due now',
  ])
})

test('each calendar reminds as it is set, also when that changes', () => {
  const popup = (minutes: number) => [{ method: 'popup', minutes }]
  const feed: Integration = { id: 'feed', vaultId, type: 'ics_calendar', data: {} }
  const calendars = [{ id: 'work', defaultReminders: [{ method: 'email', minutes: 5 }, ...popup(20)] }]
  const google: Integration = { id: 'google', vaultId, type: 'google_calendar', data: { calendars } }
  const from = ({ id, type }: Integration) => ({
    start: at(5),
    integrationId: id,
    integrationType: type,
    calendarId: 'work',
  })
  manager.initialize(vaultId, [], [feed, google])
  manager.scheduleEvents([
    task('task', { start: at(5) }),
    event('own', { start: at(5) }),
    event('feed', from(feed)),
    event('google', from(google)),
    event('early', { ...from(google), reminders: { overrides: popup(3 * 24 * 60) } }),
    event('declined', { ...from(google), ...declined }),
    event('silent', { ...from(google), reminders: { useDefault: false } }),
    event('by mail', { ...from(google), reminders: { overrides: [{ method: 'email', minutes: 1440 }] } }),
    event('unknown', { ...from(google), calendarId: 'other', reminders: { overrides: popup(1) } }),
  ])
  manager.updateLocalConfig(vaultId, [
    { id: 'tasksInCalendarConfig', defaultReminders: popup(0) },
    { id: 'defaultCalendar', defaultReminders: [] },
  ])
  manager.updateIntegration(vaultId, change(ChangeType.UPDATE, { ...feed, data: { defaultReminders: popup(30) } }))

  vi.advanceTimersByTime(6 * DAY)
  expect(rung).toEqual([
    'Jan 2 09:00 early: Starts in 3 days',
    'Jan 5 08:30 feed: Starts in 30 minutes',
    'Jan 5 08:40 google: Starts in 20 minutes',
    'Jan 5 09:00 task: Due now',
  ])
})

test('a reminder of a series names the occurrence that begins', () => {
  const onRing = vi.fn()
  manager = new NotificationManager(onRing)
  manager.initialize(vaultId, [], [])
  manager.scheduleEvents([event('team', { start: at(-6), recurrence: ['RRULE:FREQ=WEEKLY'] })])
  vi.advanceTimersByTime(DAY)
  const occurrenceId = `team_${formatInstanceDate(at(1))}`
  expect(onRing.mock.calls).toEqual([[expect.objectContaining({ id: 'team', occurrenceId })]])
})

test.each([
  { woken: '08:57', rings: ['Jan 9 08:57 daily: Due in 3 minutes'] },
  { woken: '09:12', rings: ['Jan 9 09:12 daily: Was due at 9:00 AM'] },
  { woken: '10:01', rings: [] },
])('a machine that wakes at $woken after days rings once what began within the last hour', ({ woken, rings }) => {
  manager.scheduleEvents([task('daily', { start: at(1), rrule: 'FREQ=DAILY' })])
  vi.setSystemTime(new Date(`2029-01-09T${woken}`))
  manager.look()
  vi.advanceTimersByTime(DAY)
  expect(rung).toEqual([...rings, 'Jan 10 08:50 daily: Due in 10 minutes'])
})

/** A new run of velnor, which knows what the last one has left. */
function startAt(time: string, records: Remindable[]): void {
  const former = JSON.parse(JSON.stringify(manager.memory)) as typeof manager.memory
  vi.clearAllTimers()
  vi.setSystemTime(new Date(`2029-01-09T${time}`))
  manager = new NotificationManager(ring, former)
  manager.scheduleEvents(records)
  vi.advanceTimersByTime(1000)
  manager.initialize(vaultId, [], [])
  vi.advanceTimersByTime(1000)
}

test('whoever starts velnor shortly before an appointment is reminded at once, and never twice', () => {
  const popups = (...minutes: number[]) => minutes.map(before => ({ method: 'popup', minutes: before }))
  const records = [
    event('meeting', { start: at(9) }),
    event('trip', { start: at(9, 12), reminders: { overrides: popups(1440, 187, 185) } }),
    event('declined', { start: at(9), ...declined }),
    event('over', { start: at(9, 7) }),
    task('call', { start: at(9) }),
    task('water', { start: at(1), rrule: 'FREQ=DAILY' }),
    task('water__2029-01-09', { completed: true, recurrentId: 'water__2029-01-09' }),
  ]
  startAt('08:53', records)
  // A calendar that is subscribed later.
  const talks = Array.from({ length: 100 }, (_, index) => event(`talk ${index}`, { start: at(9) }))
  manager.scheduleEvents(talks)
  startAt('08:56', [...records, ...talks])
  vi.advanceTimersByTime(DAY / 2)
  expect(rung).toEqual([
    'Jan 9 08:53 meeting: Starts in 7 minutes',
    'Jan 9 08:53 trip: Starts in 3 hours',
    'Jan 9 08:53 call: Due in 7 minutes',
    'Jan 9 08:56 trip: Starts in 3 hours',
  ])
})

test.each([
  { after: 'a start', startedAt: '09:12' },
  { after: 'a sleep', startedAt: '08:00' },
])('after $after, what has begun waits: another device may have ticked it', ({ startedAt }) => {
  const records = ['done', 'open'].map(id => task(id, { start: at(9) }))
  const soon = event('soon', { start: { date: null, dateTime: new Date(2029, 0, 9, 9, 20) } })
  startAt(startedAt, [...records, soon])
  vi.setSystemTime(new Date('2029-01-09T09:12'))
  manager.look()
  expect(rung.splice(0)).toEqual(['Jan 9 09:12 soon: Starts in 8 minutes'])

  vi.advanceTimersByTime(12_000)
  update({ ...records[0]!, completed: true })
  update({ ...records[1]!, text: 'still open' })
  expect(rung).toEqual([])
  vi.advanceTimersByTime(5000)
  expect(rung).toEqual(['Jan 9 09:12 open: Was due at 9:00 AM'])
})

test.each([
  { back: new Date(2029, 0, 1, 8, 30), rings: 'Jan 1 08:50 call: Due in 10 minutes' },
  { back: new Date(2029, 0, 1, 8, 56), rings: 'Jan 1 09:00 call: Due now' },
])('a clock that ran ahead and is set back to $back still rings what it skipped', ({ back, rings }) => {
  manager.scheduleEvents([task('call', { start: at(1) })])
  vi.advanceTimersByTime(DAY / 3)
  vi.setSystemTime(new Date(2029, 0, 1, 11))
  vi.advanceTimersByTime(120_000)
  vi.setSystemTime(back)
  vi.advanceTimersByTime(DAY / 24)
  expect(rung).toEqual([rings])
})
