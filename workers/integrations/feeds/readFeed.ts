import { differenceInDays } from 'date-fns'
import { isHttpAddress } from '@/shared/addresses'
import { idFromText } from '@/shared/idFromText'
import { deserializeTaskDateObject } from '@/shared/dates/dateObjects'
import { formatInstanceDate } from '@/shared/dates/recurrence'
import { localTimeZone } from '@/shared/dates/timeZones'
import type { StoredDateObject, StoredEvent } from '@/shared/records'
import { FeedBudget } from './FeedBudget'
import { parameterOf, type FeedComponent } from './FeedComponent'
import { FeedZones } from './FeedZones'
import { addressOf, parseAttendees } from './parseAttendees'
import { readEventTimes, toDateObject } from './readEventTimes'
import { readTime, readTimes, timeText } from './WrittenTime'

export interface IcsCalendarInfo {
  name: string
  description: string
  timezone: string
}

export interface FeedEvent {
  uid: string
  /** For a changed occurrence, its time in the series, as the feed writes it. */
  recurrenceId: string | null
  fields: Omit<StoredEvent, 'id' | 'vaultId'>
}

export interface Feed {
  calendar: IcsCalendarInfo
  events: FeedEvent[]
  /** The ids of events that could not be read. What is stored of them stays as it is. */
  unreadable: Set<string>
}

const KEPT_DAYS = 90
const LONGEST_NAME = 1000
const LONGEST_DESCRIPTION = 100_000
const statuses = ['confirmed', 'tentative', 'cancelled'] as const

/** The events of a feed that still matter. */
export function readFeed(calendars: FeedComponent[], now = new Date()): Feed {
  const calendar = getCalendarInfo(calendars[0])
  const latest = new Map<string, FeedEvent>()
  const unreadable = new Set<string>()
  const budget = new FeedBudget()

  for (const component of calendars) {
    const zones = new FeedZones(component)
    for (const event of component.childrenOf('vevent')) {
      budget.checkTime()
      const read = tryToRead(event, zones, calendar)
      if (!read) unreadable.add(uidOf(event))
      else if (isLaterVersion(read, latest.get(keyOf(read)))) latest.set(keyOf(read), read)
    }
  }
  const all = [...latest.values()]
    .map(event => inTermsOfSeries(event, latest.get(event.uid)))
    .filter(event => !isTakenOut(event, latest.get(event.uid)))
  const events = filterValidEvents(all, now)
  budget.checkSize(
    events.map(({ fields }) => fields),
    now,
  )
  return { calendar, events, unreadable }
}

/** A changed occurrence has the id of its series, so its day is added. */
function keyOf({ uid, recurrenceId }: FeedEvent): string {
  return recurrenceId ? `${uid}_${recurrenceId}` : uid
}

function getCalendarInfo(calendar: FeedComponent | undefined): IcsCalendarInfo {
  // The parser knows these fields as no texts, and leaves their escapes as they are.
  const text = (name: string) =>
    calendar?.text(name)?.slice(0, LONGEST_NAME).replace(/\\n/gi, '\n').replace(/\\(.)/g, '$1')
  return {
    name: text('x-wr-calname') || 'ICS Calendar',
    description: text('x-wr-caldesc') ?? '',
    timezone: text('x-wr-timezone') || localTimeZone(),
  }
}

function isLaterVersion(event: FeedEvent, known: FeedEvent | undefined): boolean {
  return (event.fields.sequence ?? 0) >= (known?.fields.sequence ?? -Infinity)
}

/** The occurrences of a series of whole days are named by dates, even if the feed gives them as midnights. */
function inTermsOfSeries(event: FeedEvent, series: FeedEvent | undefined): FeedEvent {
  if (!event.recurrenceId || !series?.fields.start?.date) return event
  const originalStartTime = { date: event.recurrenceId.slice(0, 10), dateTime: null, timeZone: localTimeZone() }
  return { ...event, fields: { ...event.fields, originalStartTime } }
}

/**
 * Whether a later version of the series leaves out the day of this changed occurrence. In the same version, that only
 * says that the occurrence was moved.
 */
function isTakenOut({ recurrenceId, fields }: FeedEvent, series: FeedEvent | undefined): boolean {
  const { recurrence, sequence = 0 } = series?.fields ?? {}
  if (!recurrenceId || fields.changesFollowing || (sequence ?? 0) <= (fields.sequence ?? 0)) return false
  const original = deserializeTaskDateObject(fields.originalStartTime)
  const excluded = recurrence?.find(line => line.startsWith('EXDATE'))?.split(/[:,]/) ?? []
  return original !== null && excluded.includes(formatInstanceDate(original))
}

function filterValidEvents(events: FeedEvent[], now: Date): FeedEvent[] {
  const isRecent = (moment: number) => differenceInDays(moment, now) > -KEPT_DAYS
  const momentOf = (date: StoredDateObject | null | undefined) => Date.parse(date?.dateTime ?? date?.date ?? '')

  function goesOn(line: string): boolean {
    if (line.startsWith('RDATE')) return isRecent(readTime(line.split(/[:,]/).at(-1) ?? '')?.clock ?? NaN)
    const until = readTime(/UNTIL=(\w+)/.exec(line)?.[1] ?? '')
    return line.startsWith('RRULE') && (!until || isRecent(until.clock))
  }
  const matters = ({ fields }: FeedEvent) => isRecent(momentOf(fields.end)) || fields.recurrence?.some(goesOn)
  const kept = new Set(events.filter(matters).map(keyOf))
  // Old changed occurrences stay with their series. Without them, it would show those days as they never were.
  return events.filter(event => kept.has(keyOf(event)) || kept.has(event.uid))
}

function tryToRead(event: FeedComponent, zones: FeedZones, calendar: IcsCalendarInfo): FeedEvent | null {
  try {
    return readEvent(event, zones, calendar)
  } catch (error) {
    console.warn('An event of a feed could not be read', error)
    return null
  }
}

function readEvent(event: FeedComponent, zones: FeedZones, calendar: IcsCalendarInfo): FeedEvent | null {
  const recurrenceId = event.first('recurrence-id')
  const [original] = readTimes(recurrenceId)
  const times = readEventTimes(event, zones)
  const status = statuses.find(known => known === event.text('status')?.toLowerCase())
  if (!times && !(original && status === 'cancelled')) return null

  const organizer = event.all('organizer').map(addressOf)[0] ?? null
  const link = (name: string) => [event.text(name)].find(isHttpAddress) ?? null
  const meeting = link('x-google-conference') ?? link('x-microsoft-skypeteamsmeetingurl')
  const stamp = (name: string) => readTimes(event.first(name)).map(time => zones.momentOf(time).toISOString())[0]
  const uid = uidOf(event)
  const fields: FeedEvent['fields'] = {
    ...times,
    originalStartTime: original
      ? { ...toDateObject(original, zones), timeZone: zones.zoneOf(original) ?? localTimeZone() }
      : null,
    changesFollowing: recurrenceId ? parameterOf(recurrenceId, 'range')?.toUpperCase() === 'THISANDFUTURE' : undefined,
    remoteId: uid,
    calendarId: calendar.name,
    summary: event.text('summary')?.slice(0, LONGEST_NAME) ?? '',
    description: event.text('description')?.slice(0, LONGEST_DESCRIPTION) ?? '',
    location: event.text('location')?.slice(0, LONGEST_NAME) ?? null,
    sequence: Number(event.text('sequence')) || 0,
    // Set even when the feed says nothing about it. Otherwise a former value would stay in the record.
    transparency: event.text('transp')?.toLowerCase() === 'transparent' ? 'transparent' : 'opaque',
    status: status ?? 'confirmed',
    htmlLink: link('url'),
    organizer: organizer ? { email: organizer } : null,
    attendees: parseAttendees(event.all('attendee'), calendar.name, organizer),
    conferenceData: { entryPoints: meeting ? [{ entryPointType: 'video', uri: meeting }] : [] },
    hangoutLink: meeting,
    recurringEventId: null,
    attachments: event.all('attach').flatMap(({ values }) => values.map(String).filter(isHttpAddress)),
    createdAt: stamp('created') ?? new Date().toISOString(),
    updatedAt: stamp('last-mod') ?? stamp('last-modified') ?? new Date().toISOString(),
  }
  return { uid, recurrenceId: original ? timeText(original) : null, fields }
}

function uidOf(event: FeedComponent): string {
  const traits = ['dtstart', 'dtend', 'summary', 'location'].map(name => event.first(name)?.line)
  return event.text('uid')?.trim() || idFromText(traits.join('\n'))
}
