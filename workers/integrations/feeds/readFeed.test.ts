import { afterAll, expect, test, vi } from 'vitest'
import {
  deserializeDatedRecord,
  extractDate,
  getRecurringEventInstances,
  isRecurringEvent,
  toDayKey,
} from '@/shared/dates'
import type { CalendarEvent } from '@/shared/records'
import { parseFeed } from './parseFeed'
import { readFeed } from './readFeed'

vi.useFakeTimers({ now: new Date('2024-03-01T12:00:00Z'), toFake: ['Date'] })
afterAll(() => vi.useRealTimers())

const event = (lines: string) => `BEGIN:VEVENT|${lines}|END:VEVENT|`
const bytesOf = (text: string) =>
  new TextEncoder().encode(`BEGIN:VCALENDAR|${text}END:VCALENDAR`.replaceAll('|', '\r\n'))
const read = (text: string) => readFeed(parseFeed(bytesOf(text)))

/** The starts in spring: "MM-dd", with the time in UTC. */
function starts(text: string): string[] {
  const events = read(text).events.map(({ uid, fields }) => deserializeDatedRecord({ ...fields, id: uid }))
  const range = { start: new Date(2024, 2, 1), end: new Date(2024, 9, 1) }
  return (events as unknown as CalendarEvent[])
    .filter(({ status }) => status !== 'cancelled')
    .flatMap(found => (isRecurringEvent(found) ? getRecurringEventInstances(found, range, events) : found))
    .map(({ start }) => (start?.date ? toDayKey(start.date) : extractDate(start)!.toISOString()).slice(5, 16))
    .sort()
}

const mondays = (zone: string) => event(`UID:a|DTSTART;TZID=${zone}:20240304T090000|RRULE:FREQ=WEEKLY;COUNT=2`)
const inNewYork = ['03-04T14:00', '03-11T13:00']
const customZone = [
  'BEGIN:VTIMEZONE|TZID:tzone://Microsoft/Custom',
  'BEGIN:STANDARD|DTSTART:16010101T020000|TZOFFSETTO:-0500|RRULE:FREQ=YEARLY;BYDAY=1SU;BYMONTH=11|END:STANDARD',
  'BEGIN:DAYLIGHT|DTSTART:16010101T020000|TZOFFSETTO:-0400|RRULE:FREQ=YEARLY;BYDAY=2SU;BYMONTH=3|END:DAYLIGHT',
  'END:VTIMEZONE|',
].join('|')

test.each([
  { name: 'a series keeps the clock of its zone', feed: mondays('America/New_York'), found: inNewYork },
  { name: 'a name of Windows', feed: mondays('Eastern Standard Time'), found: inNewYork },
  { name: 'a label of Windows', feed: mondays('"(UTC-05:00) Eastern Time (US & Canada)"'), found: inNewYork },
  {
    name: 'a zone that the feed describes',
    feed: mondays('"tzone://Microsoft/Custom"') + customZone,
    found: inNewYork,
  },
  {
    name: 'a label with cities',
    feed: mondays('"(UTC+01:00) Amsterdam, Berlin"'),
    found: ['03-04T08:00', '03-11T08:00'],
  },
  {
    name: 'weekdays are those of the zone',
    feed: event('UID:a|DTSTART;TZID=Pacific/Auckland:20240304T080000|RRULE:FREQ=WEEKLY;BYDAY=MO,TU;COUNT=3'),
    found: ['03-03T19:00', '03-04T19:00', '03-10T19:00'],
  },
  {
    name: 'an end a second before an occurrence',
    feed: event('UID:a|DTSTART:20240304T090000Z|RRULE:FREQ=DAILY;UNTIL=20240306T085959Z'),
    found: ['03-04T09:00', '03-05T09:00'],
  },
  {
    name: 'days taken out, put in, moved and cancelled',
    feed:
      event(
        'UID:a|DTSTART;TZID=Europe/Berlin:20240304T003000|RRULE:FREQ=DAILY;COUNT=4|' +
          'EXDATE;TZID=W. Europe Standard Time:20240305T003000|RDATE;VALUE=PERIOD:20240401T100000Z/PT1H',
      ) +
      event('UID:a|RECURRENCE-ID:20240305T233000Z|DTSTART:20240320T120000Z') +
      event('UID:a|RECURRENCE-ID;TZID=Europe/Berlin:20240307T003000|STATUS:CANCELLED'),
    found: ['03-03T23:30', '03-20T12:00', '04-01T10:00'],
  },
  {
    name: 'a changed occurrence that was later taken out',
    feed:
      event(
        'UID:a|SEQUENCE:2|DTSTART;TZID=Europe/Berlin:20240304T090000|RRULE:FREQ=DAILY;COUNT=3|EXDATE:20240305T080000Z',
      ) + event('UID:a|SEQUENCE:1|RECURRENCE-ID;TZID=Europe/Berlin:20240305T090000|DTSTART:20240320T120000Z'),
    found: ['03-04T08:00', '03-06T08:00'],
  },
  {
    name: 'an occurrence moved with all that follow, and then all from a later one cancelled',
    feed:
      event('UID:a|DTSTART;TZID=Europe/Berlin:20240311T090000|RRULE:FREQ=WEEKLY;BYDAY=MO') +
      event('UID:a|RECURRENCE-ID;RANGE=THISANDFUTURE:20240318T080000Z|DTSTART;TZID=Europe/Berlin:20240319T100000') +
      event('UID:a|RECURRENCE-ID;RANGE=THISANDFUTURE:20240408T070000Z|STATUS:CANCELLED'),
    found: ['03-11T08:00', '03-19T09:00', '03-26T09:00', '04-02T08:00'],
  },
  { name: 'listed dates alone', feed: event('UID:a|DTSTART:20240304|RDATE:20240309'), found: ['03-04', '03-09'] },
  {
    name: 'the start counts, also beside its rule',
    feed: event('UID:a|DTSTART;VALUE=DATE:20240305|RRULE:FREQ=WEEKLY;BYDAY=MO;COUNT=2'),
    found: ['03-05', '03-11'],
  },
  {
    name: 'a year with several months',
    feed: event('UID:a|DTSTART;VALUE=DATE:20230305|RRULE:FREQ=YEARLY;BYMONTH=3,9'),
    found: ['03-05', '09-05'],
  },
  {
    name: "Outlook's whole days",
    feed:
      event(
        'UID:a|DTSTART;VALUE=DATE:20240304|RRULE:FREQ=DAILY;UNTIL=20240305T230000Z|X-MICROSOFT-CDO-ALLDAYEVENT:TRUE',
      ) + event('UID:a|RECURRENCE-ID;TZID=Tokyo Standard Time:20240305T000000|DTSTART;VALUE=DATE:20240310'),
    found: ['03-04', '03-06', '03-10'],
  },
  {
    name: 'the highest sequence wins; broken lines and events, and those long past, are left out',
    feed:
      event('UID:a|SEQUENCE:2|no property|DTSTART:20240304') +
      event('UID:a|SEQUENCE:1|DTSTART:20240305') +
      event('UID:b|DTSTART:soon') +
      event('UID:c|DTSTART:20230101') +
      event('DTSTART:20240306') +
      event('DTSTART:20240307'),
    found: ['03-04', '03-06', '03-07'],
  },
])('$name', ({ feed, found }) => {
  expect(starts(feed)).toEqual(found)
})

test('an event tells who comes, and keeps only links to the web', () => {
  const { events } = read(
    event(
      'UID:a|DTSTART:20240304T090000Z|DURATION:PT1H30M|SUMMARY:Tea\\, then w| ork|URL:javascript:alert(1)|' +
        'ORGANIZER:MAILTO:ann@example.com|ATTENDEE;CN=Ann Lee;PARTSTAT=NEEDS-ACTION:mailto:ann@example.com',
    ),
  )
  expect(events[0]?.fields).toMatchObject({
    summary: 'Tea, then work',
    end: { dateTime: '2024-03-04T10:30:00.000Z' },
    htmlLink: null,
    attendees: [{ email: 'ann@example.com', displayName: 'Ann Lee', organizer: true, responseStatus: 'needsAction' }],
  })
})

test('a feed that would bury the window under occurrences is refused', () => {
  const endless = event('UID:a|DTSTART:19000101|DTEND:22000101|RRULE:FREQ=DAILY;COUNT=99999999')
  expect(() => read(endless)).toThrow('repeats too many')
})

test('a download that breaks off is no calendar', () => {
  expect(parseFeed(bytesOf(event('UID:a|DTSTART:20240304')).slice(0, -13))).toEqual([])
})
