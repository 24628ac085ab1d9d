/*
 * Edits weekly series and lays the returned changes over the records they belong to, then compares
 * the days, hours and texts that come out. The first tests share one Monday series with a day
 * taken out. The later ones check how a rule follows a new start, a switch to whole days, or a
 * clock in another time zone.
 */
import { expect, test } from 'vitest'
import { createTaskDateObject, getRecurringEventInstances, ruleOnOtherDay } from '@/shared/dates'
import type { CalendarEvent } from '@/shared/records'
import { editEvent, withoutOccurrence, type EventEdit } from './editEvent'
import { changesOf, toDraft } from './EventDraft'
import { daysToFirst, ruleForWholeDays, ruleFromStart, withLastDay } from './repetition'

/**
 * January 2024 begins on a Monday, so the series falls on the 1st, 8th, 15th and 22nd.
 */
const at = (day: number, hour: number) => createTaskDateObject(null, new Date(2024, 0, day, hour))
const january = { start: new Date(2024, 0, 1), end: new Date(2024, 0, 24) }
const mondays = 'RRULE:FREQ=WEEKLY;BYDAY=MO'
const whole: CalendarEvent = { id: 'yoga', vaultId: '', start: at(1, 9), end: at(1, 10), recurrence: [mondays] }
const [, second, third] = getRecurringEventInstances(whole, january) as [CalendarEvent, CalendarEvent, CalendarEvent]
/**
 * The 15th is excluded here, so the cases below also show what becomes of an exclusion.
 */
const series = { ...whole, ...withoutOccurrence(whole, third) }
const tuesdayEvening = { start: at(9, 18), end: at(9, 19) }

// The edited day is the 8th. Moving all by one day takes the exclusion from the 15th to the 16th,
// so the 16th is missing. For every two weeks the series must begin a week later, on the 8th, or
// it would come on the 1st, 15th and 29th and miss the edited day.
test.each<{ name: string; edit: Pick<EventEdit, 'scope' | 'changes' | 'rule'>; starts: string[] }>([
  { name: 'one moves alone', edit: { scope: 'one', changes: tuesdayEvening }, starts: ['9 18', '1 9', '22 9'] },
  {
    name: 'all move, and the week that was taken out stays out',
    edit: {
      scope: 'all',
      changes: tuesdayEvening,
      rule: ruleOnOtherDay(mondays, new Date(2024, 0, 8), new Date(2024, 0, 9)),
    },
    starts: ['2 18', '9 18', '23 18'],
  },
  {
    name: 'every two weeks it comes on the edited day',
    edit: { scope: 'all', changes: {}, rule: `${mondays};INTERVAL=2` },
    starts: ['8 9', '22 9'],
  },
  {
    name: 'every two weeks it comes on the day to which the edited one moves',
    edit: { scope: 'all', changes: tuesdayEvening, rule: 'RRULE:FREQ=WEEKLY;BYDAY=TU;INTERVAL=2' },
    starts: ['9 18', '23 18'],
  },
  { name: 'without its rule the edited one stays', edit: { scope: 'all', changes: {}, rule: null }, starts: ['8 9'] },
])('$name', ({ edit, starts }) => {
  // A change to the series holds only some fields and needs the rest from the series. The other
  // record is a whole event without a rule and counts as one day.
  const found = editEvent({ event: second, series, exceptions: [], ...edit })
    .map(change => (change.id === series.id ? { ...series, ...change } : (change as CalendarEvent)))
    .flatMap(event => (event.recurrence ? getRecurringEventInstances(event, january) : event))
  expect(found.map(({ start }) => `${start?.dateTime?.getDate()} ${start?.dateTime?.getHours()}`)).toEqual(starts)
})

test.each([
  { name: 'was renamed keeps its name, and its hour follows', own: { summary: 'Yin' }, expected: 'Yin 18-19 new mat' },
  { name: 'was moved keeps its hour', own: { start: at(15, 12), end: at(15, 13) }, expected: 'Flow 12-13 new mat' },
  { name: 'is longer keeps its hours', own: { end: at(15, 11) }, expected: 'Flow 9-11 new mat' },
])('when all days change, one that $name', ({ own, expected }) => {
  // The empty description counts as no own value, so the new one reaches the changed day in all
  // three cases.
  const yoga = { ...whole, summary: 'Yoga', description: '' }
  // The changed day begins equal to the series at its own date, and each case then overrides one
  // thing.
  const changed = { ...third, ...yoga, id: 'changed', start: third.start, end: third.end, recurrence: null, ...own }
  const changes = { ...tuesdayEvening, summary: 'Flow', description: 'new mat' }
  const edited = editEvent({ event: second, series: yoga, exceptions: [changed], scope: 'all', changes })
  const { summary, start, end, description } = { ...changed, ...edited.find(({ id }) => id === 'changed') }
  const hours = [start, end].map(time => time?.dateTime?.getHours())
  expect(`${summary} ${hours.join('-')} ${description}`).toBe(expected)
})

test('an event that is to repeat on weekdays leaves the weekend', () => {
  const weekdays = 'RRULE:FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR'
  // The 12th is a Friday and stays; Saturday needs two days to reach Monday, and Sunday one.
  expect([12, 13, 14].map(day => daysToFirst(weekdays, new Date(2024, 0, day, 23)))).toEqual([0, 2, 1])
})

test('a series keeps its last day when it turns from hours to whole days', () => {
  const daily = withLastDay('RRULE:FREQ=DAILY', new Date(2024, 0, 5), false)
  // For whole days the last day is written as a date without an hour.
  expect(ruleForWholeDays(daily, true)).toBe('RRULE:FREQ=DAILY;UNTIL=20240105')
})

test('a series from another time zone stays on its clock and weekday there', () => {
  const timeZone = 'Asia/Tokyo'
  // 23:30 UTC on Monday the 1st is 8:30 on Tuesday the 2nd in Tokyo, which is why the rule says
  // TU.
  const moment = (text: string) => createTaskDateObject(null, new Date(text), timeZone)
  const [start, end] = [moment('2024-01-01T23:30Z'), moment('2024-01-02T00:30Z')]
  const call: CalendarEvent = { id: 'call', vaultId: '', start, end, recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=TU'] }
  const [, shown] = getRecurringEventInstances(call, january)
  const draft = toDraft(shown!, call)
  const changes = changesOf(
    { ...draft, start: new Date('2024-01-08T22:30Z'), end: new Date('2024-01-08T23:00Z') },
    draft,
  )
  // The edited day moves an hour earlier, to 7:30 in Tokyo. That is still Tuesday there, so no
  // days are added and the weekday of the rule still fits.
  const [change] = editEvent({ event: shown!, series: call, exceptions: [], scope: 'all', changes })
  const found = getRecurringEventInstances({ ...call, ...change }, january)
  expect(found.map(event => event.start?.dateTime?.toISOString().slice(0, 16))).toEqual(
    ['01', '08', '15', '22'].map(day => `2024-01-${day}T22:30`),
  )
  // The new length of half an hour also reaches the first day of the series.
  expect(change?.end?.dateTime).toEqual(new Date('2024-01-01T23:00Z'))
})

test('the weekdays of a series go along when its new hour belongs to another day on its own clock', () => {
  const start = new Date(2024, 0, 8, 9)
  const evening = new Date(2024, 0, 8, 19)
  const weekdays = 'RRULE:FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR'
  // There the clock is seven hours ahead, and shows the next day by then.
  const ahead = 420 - start.getTimezoneOffset()
  // Writes the minutes as an offset: on a device at UTC, 420 becomes "+07:00".
  const timeZone = `${ahead < 0 ? '-' : '+'}${new Date(Math.abs(ahead) * 60_000).toISOString().slice(11, 16)}`
  const draft = { ...toDraft({ ...whole, start: { dateTime: start, timeZone } }, null), rule: weekdays }
  // 19:00 here is 2:00 on the next day there, so each weekday moves on by one.
  expect(ruleFromStart(draft, evening)).toBe('RRULE:FREQ=WEEKLY;BYDAY=TU,WE,TH,FR,SA')
})
