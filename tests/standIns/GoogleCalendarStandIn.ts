/*
 * Answers Google Calendar requests from an append-only log of event snapshots held in memory. A
 * request must carry the access token and is told apart by its path and method. A new or patched
 * event goes through `save`, which checks it, and then through `put`, which appends it to the log
 * and notifies the watchers; a direct call of `put` skips those checks. Reading replays the log:
 * the last snapshot of an id is its present state, and the log's length serves as the sync token.
 */
import type { calendar_v3 } from '@googleapis/calendar'
import { isNil, omitBy, pick } from 'lodash-es'
import { StandIn, type StandInAnswer, type StandInRequest } from './StandIn'

type Event = calendar_v3.Schema$Event

export const OWN_CALENDAR = 'ann@example.org'
export const TEAM_CALENDAR = 'team#work@group.calendar.google.com'

/** Google Calendar with one account, and with two calendars at first. */
export class GoogleCalendarStandIn extends StandIn {
  /** People make calendars, rename them and share them. */
  readonly calendars: calendar_v3.Schema$CalendarListEntry[] = [
    {
      id: OWN_CALENDAR,
      summary: OWN_CALENDAR,
      primary: true,
      selected: true,
      accessRole: 'owner',
      backgroundColor: '#4986e7',
    },
    { id: TEAM_CALENDAR, summary: 'Team', selected: true, accessRole: 'writer', backgroundColor: '#16a765' },
  ]
  /** Every state of every event, in the order of the changes. A sync token is a position in it. */
  private readonly changes: { calendarId: string; event: Event }[] = []
  /** What others do just before the next change arrives. */
  beforeChange: (() => void) | null = null
  private readonly channels: { calendarId: string; channel: calendar_v3.Schema$Channel }[] = []

  /** Those that are not deleted. */
  eventsOf(calendarId: string): Event[] {
    return this.changedSince(calendarId, 0).filter(({ status }) => status !== 'cancelled')
  }

  /** As if it were done at Google: whoever watches the calendar is told. */
  put(calendarId: string, fields: Event): Event {
    const id = crypto.randomUUID().replaceAll('-', '')
    // `fields` may replace the id and the other defaults, but not `etag` and `updated`. The etag
    // is the log's length before the push, so no two snapshots share one.
    const event: Event = {
      id,
      status: 'confirmed',
      organizer: { email: calendarId, self: true },
      ...fields,
      etag: `"${this.changes.length}"`,
      updated: new Date().toISOString(),
    }
    this.changes.push({ calendarId, event })
    for (const { channel } of this.channels.filter(watching => watching.calendarId === calendarId)) {
      const headers = {
        'X-Goog-Channel-ID': channel.id!,
        'X-Goog-Resource-State': 'exists',
        'Content-Type': 'application/json',
      }
      // Not awaited, and a failure is swallowed, so an unreachable watcher can't fail the change.
      fetch(channel.address!, { method: 'POST', headers }).catch(() => null)
    }
    return event
  }

  protected answer({ method, path, query, headers, body }: StandInRequest): StandInAnswer {
    if (headers.authorization !== `Bearer ${this.accessToken}`) return { status: 401 }
    if (path === '/users/me/calendarList')
      return { body: { items: this.calendars } satisfies calendar_v3.Schema$CalendarList }
    if (method === 'PATCH') {
      // Runs before the event is looked up: if it puts a new version, the `if-match` of the
      // waiting PATCH is stale and gets a 412.
      this.beforeChange?.()
      this.beforeChange = null
    }
    // Decodes after the split, so an encoded slash stays within its id.
    // `/calendars/a%40b/events/abc12/move` gives the calendar `a@b`, the id `abc12` and the action
    // `move`.
    const [, , calendarId = '', , id, action] = path.split('/').map(decodeURIComponent)
    if (id === 'watch')
      return { body: this.channels[this.channels.push({ calendarId, channel: body as object }) - 1]!.channel }
    if (method === 'GET' && !id) return this.list(calendarId, query)
    if (!id) {
      // An event without an id gets through, as the word `absent` itself fits the pattern, and
      // `put` then makes an id.
      const event = body as Event
      // Only such ids are taken.
      if (!/^[a-v\d]{5,}$/.test(event.id ?? 'absent')) return { status: 400 }
      return this.eventsOf(calendarId).some(other => other.id === event.id)
        ? { status: 409 }
        : this.save(calendarId, event)
    }

    // A changed occurrence is in the log under its own id and comes before the computed one, which
    // still carries the etag of its series.
    const event = this.eventsOf(calendarId).find(other => other.id === id) ?? this.occurrenceOf(calendarId, id)
    if (!event) return { status: 404 }
    if (method === 'GET') return { body: event }
    if (headers['if-match'] && headers['if-match'] !== event.etag) return { status: 412 }
    if (method === 'PATCH') {
      // Each side is merged with the old one. `{ date: '2024-05-01', dateTime: null }` turns a
      // timed side into a whole day, since `save` drops the null.
      const { start, end } = body as Event
      return this.save(calendarId, {
        ...event,
        ...(body as Event),
        start: { ...event.start, ...start },
        end: { ...event.end, ...end },
      })
    }
    // The cancelled snapshot is what tells a later sync that the event has left this calendar. A
    // move then puts the event into the destination.
    this.put(calendarId, { ...pick(event, 'id', 'recurringEventId', 'originalStartTime'), status: 'cancelled' })
    return action === 'move' ? { body: this.put(query.get('destination')!, event) } : { status: 204 }
  }

  /** One that is still like its series, whose id ends with its time. */
  private occurrenceOf(calendarId: string, occurrenceId: string): Event | undefined {
    const [id, time = ''] = occurrenceId.split('_')
    const series = this.eventsOf(calendarId).find(event => event.id === id && event.recurrence)
    if (!series) return undefined
    // `20240307T090000Z` becomes `2024-03-07T09:00:00Z`, which `Date.parse` can read.
    const at = Date.parse(time.replace(/^(\d{4})(..)(..T..)(..)/, '$1-$2-$3:$4:'))
    const length = Date.parse(series.end!.dateTime!) - Date.parse(series.start!.dateTime!)
    const start = { ...series.start, dateTime: new Date(at).toISOString() }
    const end = { ...series.end, dateTime: new Date(at + length).toISOString() }
    const { recurrence: _, ...fields } = series
    return { ...fields, id: occurrenceId, recurringEventId: id, originalStartTime: start, start, end }
  }

  private list(calendarId: string, query: URLSearchParams): StandInAnswer {
    const token = query.get('syncToken')
    if (token && (query.has('timeMin') || query.has('timeMax'))) return { status: 400 }
    // With three changes in the log the token is 3. After a deletion, `slice(3)` yields the
    // cancelled snapshot, which a full list leaves out.
    const items = token ? this.changedSince(calendarId, Number(token)) : this.eventsOf(calendarId)
    return { body: { items, nextSyncToken: String(this.changes.length) } satisfies calendar_v3.Schema$Events }
  }

  private save(calendarId: string, fields: Event): StandInAnswer {
    if (fields.attendees?.some(({ email }) => !/^[^\s@<>]+@[^\s@<>]+$/.test(email ?? '')))
      return { status: 400, body: { error: { code: 400, message: 'Invalid attendee email.' } } }
    // A missing side becomes `{}`, which `isTime` rejects.
    const [start, end] = [fields.start, fields.end].map(side => omitBy(side, isNil) as NonNullable<Event['start']>)
    const isTime = (side: typeof start) =>
      side?.date ? !side.dateTime && /^[\d-]{10}$/.test(side.date) : Date.parse(side?.dateTime ?? '') > 0
    if (isTime(start) && isTime(end)) return { body: this.put(calendarId, { ...fields, start, end }) }
    this.violations.push(`These are no times of an event: ${JSON.stringify([start, end])}`)
    return { status: 400 }
  }

  private changedSince(calendarId: string, position: number): Event[] {
    // The map keeps the last snapshot of an id at the place of its first: a1, b1, a2 gives a2, b1.
    const changes = this.changes.slice(position).filter(change => change.calendarId === calendarId)
    return [...new Map(changes.map(({ event }) => [event.id, event])).values()]
  }
}
