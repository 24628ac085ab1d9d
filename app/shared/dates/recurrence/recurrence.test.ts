import { RRule } from 'rrule'
import { expect, test } from 'vitest'
import type { CalendarEvent } from '../../records'
import { parseDayKey, toDayKey } from '../days'
import type { CalendarRange } from '../ranges'
import { utcDate, utcDayNumber } from './dayNumbers'
import { createRecurringEventInstance, getRecurringEventInstances, remainingOccurrences } from './eventOccurrences'
import { readRule } from './readRule'
import { RecurringDays } from './RecurringDays'
import { nextRecurringTaskInstance, previousRecurringTaskInstance, taskRecurrenceRule } from './taskOccurrences'

const day = (date: string) => ({ date: parseDayKey(date), dateTime: null, timeZone: null })
const time = (moment: string) => ({ date: null, dateTime: new Date(moment), timeZone: null })
const range = (first: string, last: string): CalendarRange => ({
  start: parseDayKey(first),
  end: new Date(`${last}T23:59:59.999`),
})
const event = (fields: Partial<CalendarEvent>): CalendarEvent => ({ id: 'event', vaultId: 'vault', ...fields })

test.each([
  'FREQ=DAILY',
  'FREQ=DAILY;INTERVAL=3;COUNT=9',
  'FREQ=WEEKLY',
  'FREQ=WEEKLY;BYDAY=FR,MO;INTERVAL=2',
  'FREQ=WEEKLY;BYDAY=SU,MO;INTERVAL=2;WKST=SU;COUNT=12',
  'FREQ=MONTHLY',
  'FREQ=MONTHLY;BYMONTHDAY=30;INTERVAL=5',
  'FREQ=MONTHLY;BYWEEKDAY=-1FR',
  'FREQ=YEARLY',
  'FREQ=MONTHLY;BYDAY=MO,TU,WE,TH,FR;BYSETPOS=-1,2',
  'FREQ=DAILY;BYMONTH=2;BYMONTHDAY=-1,-30',
  'FREQ=YEARLY;BYMONTH=11;BYDAY=4TH',
  'FREQ=YEARLY;BYDAY=-1SU,20MO;INTERVAL=2',
  'FREQ=YEARLY;BYYEARDAY=-1,60',
  'FREQ=YEARLY;BYWEEKNO=1,-1;BYDAY=MO,SU;COUNT=11',
])('the days of %s are those of the standard', text => {
  for (const start of [utcDayNumber(new Date('2024-01-31')), utcDayNumber(new Date('2024-02-29'))]) {
    const days = new RecurringDays(readRule([`RRULE:${text}`], true)!, start)
    const standard = new RRule({ ...RRule.parseString(text), dtstart: utcDate(start) })
    const end = start + 365 * 9
    expect(days.between(start - 5, end)).toEqual(standard.between(utcDate(start), utcDate(end), true).map(utcDayNumber))

    for (const asked of [start - 1, start, start + 1, start + 59, start + 800]) {
      const [next, previous] = [standard.after(utcDate(asked), true), standard.before(utcDate(asked), true)]
      expect(days.next(asked)).toBe(next && utcDayNumber(next))
      expect(days.previous(asked)).toBe(previous && utcDayNumber(previous))
    }
  }
})

test.each([
  {
    name: 'a yearly rule recurs on the day of its start, whatever day it names',
    recurrence: ['RRULE:BYMONTH=3;BYMONTHDAY=1;FREQ=YEARLY;COUNT=3'],
    days: ['2024-02-10', '2025-02-10', '2026-02-10'],
  },
  {
    name: 'the fourth Thursday of November is no 28 November',
    recurrence: ['RRULE:FREQ=YEARLY;BYMONTH=11;BYDAY=4TH;UNTIL=20251231'],
    days: ['2024-11-28', '2025-11-27'],
  },
  {
    name: 'days taken out of the series stay out of it',
    recurrence: [
      'EXDATE;TZID="Europe/Berlin":20240211T100000,20240212T100000',
      'rrule:freq=daily;count=5;',
      'EXDATE;VALUE=DATE:20240213',
    ],
    days: ['2024-02-10', '2024-02-14'],
  },
  {
    name: 'what recurs within a day is shown once on it',
    recurrence: ['RRULE:FREQ=HOURLY;INTERVAL=6;COUNT=8'],
    days: ['2024-02-10', '2024-02-11'],
  },
  {
    name: 'a day that never comes ends the search',
    recurrence: ['RRULE:FREQ=DAILY;BYMONTH=2;BYMONTHDAY=30'],
    days: [],
  },
  { name: 'exceptions alone are no rule', recurrence: ['EXDATE:20240210'], days: [] },
  { name: 'an unreadable rule has no days', recurrence: ['RRULE:FREQ=SOMETIMES;BYDAY=XX'], days: [] },
])('$name', ({ recurrence, days }) => {
  const repeating = event({ recurrence, start: day('2024-02-10'), end: day('2024-02-11') })
  const found = getRecurringEventInstances(repeating, range('2024-01-01', '2030-12-31'))
  expect(found.map(({ start }) => toDayKey(start!.date!))).toEqual(days)
})

test.each(['FREQ=DAILY;BYHOUR=8,13,18', 'FREQ=HOURLY;INTERVAL=4'])('%s is there once a day, at its start', text => {
  const pills = event({ recurrence: [`RRULE:${text}`, 'EXDATE:20240509T130000Z'], start: time('2024-05-08T08:00Z') })
  const found = getRecurringEventInstances(pills, { start: new Date('2024-05-08'), end: new Date('2024-05-10') })
  expect(found.slice(0, 2).map(({ start }) => start!.dateTime!.toISOString())).toEqual([
    '2024-05-08T08:00:00.000Z',
    '2024-05-10T08:00:00.000Z',
  ])
})

test('an exception replaces the occurrence of its day, whatever its hour', () => {
  const standup = event({
    recurrence: ['RRULE:FREQ=DAILY'],
    start: time('2024-05-01T10:00'),
    end: time('2024-05-01T10:15'),
  })
  const exceptions = [{ originalStartTime: { dateTime: '2024-05-08T23:00:00' } }]
  const found = getRecurringEventInstances(standup, range('2024-05-08', '2024-05-08'), exceptions)
  expect(found.map(({ start }) => start!.dateTime!.getDate())).toEqual([7, 9])
})

test('an occurrence lasts as long as its event', () => {
  const night = event({ start: time('2024-05-01T23:00'), end: time('2024-05-02T01:00'), remoteId: 'remote' })
  expect(createRecurringEventInstance('event', night, parseDayKey('2024-05-08'))).toMatchObject({
    velnorRecurringId: 'event',
    recurringEventId: 'remote',
    recurrence: null,
    start: time('2024-05-08T23:00'),
    end: time('2024-05-09T01:00'),
  })
})

test('an occurrence of a Google event has the id that Google gives it', () => {
  const meeting = event({ integrationType: 'google_calendar', start: time('2024-01-01T09:00Z') })
  const id = (start: CalendarEvent['start']) =>
    createRecurringEventInstance('event', { ...meeting, start }, new Date('2024-01-08T09:00Z')).id
  expect(id(time('2024-01-01T09:00Z'))).toMatch(/^event_2024010[789]T090000Z$/)
  expect(id(day('2024-01-01'))).toBe('event_20240108')
})

test('a counted rule knows how many are left', () => {
  const course = event({ recurrence: ['RRULE:FREQ=WEEKLY;COUNT=10'], start: time('2024-05-01T18:00') })
  expect(remainingOccurrences(course, new Date('2024-05-15T08:00'))).toBe(7)
})

test('a task that does not repeat, or no more, has no next day', () => {
  const task = { id: 'task', text: '', completed: false, start: day('2024-05-01'), rrule: 'RRULE:FREQ=DAILY;COUNT=2' }
  expect(nextRecurringTaskInstance(task, parseDayKey('2024-05-03'))).toBeNull()
  expect(previousRecurringTaskInstance(task, parseDayKey('2024-05-03'))?.id).toBe('task__2024-05-02')
  expect(previousRecurringTaskInstance(task, parseDayKey('2024-04-30'))).toBeNull()
  expect(taskRecurrenceRule({ ...task, rrule: 'EXDATE:20240501' })).toBeNull()
})
