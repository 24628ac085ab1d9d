import { isEqual } from 'lodash-es'
import type { CloudResponse } from '@/shared/bus/requests/cloud'
import { apiRoot, type CloudHttp } from '@/shared/cloud'
import { isAccepted, isInDoubt } from '@/shared/cloud/CloudHttp'
import {
  guestChangesOf,
  joinGuests,
  type GoogleCalendarEntry,
  type GoogleEvent,
  type GoogleEventsPage,
  type GoogleEventsQuery,
  type GuestChanges,
  type IdentifiedGoogleEvent,
  type InGoogleCalendar,
} from '@/shared/integrations'
import type { StoredDateObject } from '@/shared/records'

const CONFLICT = 409
const CHANGED_MEANWHILE = 412
const TRIES = 5

/** The backend holds the account's credentials, and passes these requests on to Google. */
export class GoogleCalendarService {
  /** Events with a change to which no answer came. Before it is sent again, Google is asked for the event. */
  private readonly unanswered = new Set<string>()

  constructor(private readonly http: CloudHttp) {}

  connect({ vaultId, ticket }: { vaultId: string; ticket: string }): Promise<CloudResponse> {
    const path = `${apiRoot}/${encodeURIComponent(vaultId)}/integrations/google_calendar/connect`
    return this.http.request('POST', path, { body: { ticket } })
  }

  getCalendars({ vaultId, integrationId }: Omit<InGoogleCalendar, 'calendarId'>) {
    const account = [vaultId, 'integrations', 'google_calendar', integrationId, 'calendars']
    return this.http.request<GoogleCalendarEntry[]>('GET', [apiRoot, ...account.map(encodeURIComponent)].join('/'))
  }

  getEvents({ range, syncToken, pageToken, ...calendar }: GoogleEventsQuery): Promise<CloudResponse<GoogleEventsPage>> {
    const query = {
      timeMin: range?.start.toISOString(),
      timeMax: range?.end.toISOString(),
      syncToken: syncToken ?? undefined,
      pageToken: pageToken ?? undefined,
    }
    return this.http.request('GET', pathOf(calendar, 'events'), { query })
  }

  /** The event may be there already, if the answer to a former try was lost. */
  async createEvent(calendar: InGoogleCalendar, event: IdentifiedGoogleEvent): Promise<CloudResponse<GoogleEvent>> {
    const answer = await this.http.request<GoogleEvent>('POST', pathOf(calendar, 'events'), { body: event })
    if (answer.status !== CONFLICT) return answer
    this.unanswered.add(pathOf(calendar, 'events', event.id))
    return this.saveEvent(calendar, event)
  }

  /** Guests are joined with those that Google has at that moment, and again if one answers in between. */
  async saveEvent(
    calendar: InGoogleCalendar,
    { id, attendees: wanted, ...fields }: IdentifiedGoogleEvent,
    guests?: GuestChanges,
  ): Promise<CloudResponse<GoogleEvent>> {
    const path = pathOf(calendar, 'events', id)
    const save = async (body: GoogleEvent) => {
      const answer = await this.http.request<GoogleEvent>('PATCH', path, { body })
      if (isInDoubt(answer)) this.unanswered.add(path)
      else this.unanswered.delete(path)
      return answer
    }
    if (!guests && !wanted && !this.unanswered.has(path)) return save(fields)

    for (let tries = 1; ; tries++) {
      const found = await this.http.request<GoogleEvent>('GET', path)
      if (!isAccepted(found) || !found.data) return found
      const { etag, attendees = [] } = found.data
      const changes = guests ?? guestChangesOf(attendees, wanted ?? attendees)
      const change = { ...fields, attendees: joinGuests(attendees, changes) }
      if (hasTaken({ ...found.data, attendees }, change)) return found
      const answer = await save({ ...change, etag })
      if (answer.status !== CHANGED_MEANWHILE || tries === TRIES) return answer
    }
  }

  moveEvent(calendar: InGoogleCalendar, destination: string, eventId: string): Promise<CloudResponse<GoogleEvent>> {
    return this.http.request('POST', pathOf(calendar, 'events', eventId, 'move'), { query: { destination } })
  }

  deleteEvent(calendar: InGoogleCalendar, eventId: string): Promise<CloudResponse> {
    return this.http.request('DELETE', pathOf(calendar, 'events', eventId))
  }

  /** Asks Google to tell of changes in this calendar. They then come over the vault's live socket. */
  createWatch(calendar: InGoogleCalendar): Promise<CloudResponse> {
    return this.http.request('POST', pathOf(calendar, 'watch'))
  }
}

function hasTaken(event: GoogleEvent, change: GoogleEvent): boolean {
  const names = Object.keys(change) as (keyof GoogleEvent)[]
  return event.status !== 'cancelled' && names.every(name => isEqual(plainValue(event[name]), plainValue(change[name])))
}

/** Google writes a time in the zone of the calendar, and leaves out what is empty. */
function plainValue(value: unknown): unknown {
  const { date, dateTime } = (value ?? {}) as StoredDateObject
  return dateTime ? Date.parse(dateTime) : date || value || null
}

function pathOf({ vaultId, integrationId, calendarId }: InGoogleCalendar, ...rest: string[]): string {
  const parts = [vaultId, 'integrations', 'google_calendar', integrationId, 'calendars', calendarId, ...rest]
  return [apiRoot, ...parts.map(encodeURIComponent)].join('/')
}
