import { expect, test } from 'vitest'
import {
  dateFormatIn,
  deserializeTaskDateObject,
  formatDateLabel,
  formatEventTimeRange,
  formatRelativeTime,
  weekStartIn,
} from '.'
import { DateFormat, TimeFormat } from '../constants'

const now = new Date(2024, 4, 1, 12)
const at = (month: number, day: number, hours = 0, minutes = 0, year = 2024) =>
  new Date(year, month - 1, day, hours, minutes)
const allDay = (first: Date, afterLast?: Date) => ({ start: { date: first }, end: afterLast && { date: afterLast } })
const timed = (start: Date, end?: Date) => ({ start: { dateTime: start }, end: end && { dateTime: end } })
const weekly = { rrule: 'RRULE:FREQ=WEEKLY;BYDAY=MO' }

test.each([
  { item: {}, eu: '', us: '' },
  { item: allDay(at(5, 1)), eu: 'today', us: 'today' },
  { item: allDay(at(5, 3), at(5, 4)), eu: '3 May', us: 'May 3' },
  { item: allDay(at(5, 3), at(5, 6)), eu: '3-5 May', us: 'May 3-5' },
  { item: allDay(at(5, 1), at(5, 4)), eu: 'today - 3 May', us: 'today - May 3' },
  { item: allDay(at(5, 20), at(5, 23)), eu: '20 May - 22 May', us: 'May 20 - May 22' },
  { item: allDay(at(4, 30), at(5, 3)), eu: 'yesterday - tomorrow', us: 'yesterday - tomorrow' },
  { item: allDay(at(12, 31), at(1, 2, 0, 0, 2025)), eu: '31 Dec 2024 - 1 Jan 2025', us: 'Dec 31, 2024 - Jan 1, 2025' },
  { item: timed(at(5, 2, 9, 30)), eu: 'tomorrow 9:30AM', us: 'tomorrow 9:30' },
  { item: timed(at(5, 1, 9), at(5, 1, 10, 30)), eu: 'today 9-10:30AM', us: 'today 9:00-10:30' },
  { item: timed(at(5, 1, 11), at(5, 1, 13)), eu: 'today 11AM-1PM', us: 'today 11:00-13:00' },
  { item: timed(at(5, 1, 11), at(5, 1, 11)), eu: 'today 11AM', us: 'today 11:00' },
  { item: timed(at(6, 8, 23), at(6, 9, 1)), eu: '8 Jun 11PM - 9 Jun 1AM', us: 'Jun 8 23:00 - Jun 9 1:00' },
  { item: { ...allDay(at(5, 6)), ...weekly }, eu: 'every week on Mon', us: 'every week on Mon' },
  { item: { ...allDay(at(5, 6)), rrule: 'rrule:freq=daily;' }, eu: 'every day', us: 'every day' },
  ...Object.entries({
    'BYDAY=TU;BYSETPOS=2': 'every month on the 2nd Tue',
    'BYDAY=MO,TU,WE,TH,FR;BYSETPOS=-1': 'every month on the last weekday',
    'BYMONTHDAY=-1;UNTIL=20240831': 'every month on the last day until Aug 31, 2024',
  }).map(([days, text]) => ({ item: { ...allDay(at(5, 6)), rrule: `FREQ=MONTHLY;${days}` }, eu: text, us: text })),
  {
    item: { ...timed(at(5, 6, 9), at(5, 6, 10)), recurrence: ['EXDATE:20240513', weekly.rrule] },
    eu: '9-10AM every week on Mon',
    us: '9:00-10:00 every week on Mon',
  },
])('$eu', ({ item, eu, us }) => {
  expect(formatDateLabel(item, now)).toBe(eu)
  expect(formatDateLabel(item, now, { timeFormat: TimeFormat.HOUR_24, dateFormat: DateFormat.US })).toBe(us)
})

test.each([
  { date: at(4, 24, 9, 5), text: '04/24/2024', eu: '24/04/2024' },
  { date: at(4, 25, 9, 5), text: 'last Thursday at 9:05 AM' },
  { date: at(4, 30, 23, 59), text: 'yesterday at 11:59 PM' },
  { date: at(5, 7, 9, 5), text: 'Tuesday at 9:05 AM' },
  { date: at(5, 8, 9, 5), text: '05/08/2024', eu: '08/05/2024' },
])('seen from 1 May: $text', ({ date, text, eu = text }) => {
  expect(formatRelativeTime(date, now)).toBe(text)
  expect(formatRelativeTime(date, now, TimeFormat.HOUR_12, DateFormat.EU)).toBe(eu)
})

test('the same time is written once', () => {
  expect(formatEventTimeRange(timed(at(5, 1, 9), at(5, 1, 9)))).toBe('09:00AM')
  expect(formatEventTimeRange(timed(at(5, 1, 9), at(5, 1, 21)), TimeFormat.HOUR_24)).toBe('9:00 - 21:00')
  expect(formatEventTimeRange(allDay(at(5, 1)))).toBe('')
})

test('a stored date that nobody can read counts as none', () => {
  expect(formatDateLabel({ start: deserializeTaskDateObject({ date: 'some day' }) })).toBe('')
})

test.each([
  ['America/Chicago', 'US', 0],
  ['America/Indianapolis', 'US', 0],
  ['Pacific/Honolulu', 'US', 0],
  ['America/Toronto', 'EU', 0],
  ['America/Sao_Paulo', 'EU', 0],
  ['Asia/Kolkata', 'EU', 0],
  ['Asia/Tokyo', 'US', 0],
  ['Australia/Sydney', 'EU', 1],
  ['Europe/Berlin', 'EU', 1],
] as const)('in %s the preset order of day and month is %s, and weeks begin on day %s', (timeZone, order, weekday) => {
  expect([dateFormatIn(timeZone), weekStartIn(timeZone)]).toEqual([order, weekday])
})
