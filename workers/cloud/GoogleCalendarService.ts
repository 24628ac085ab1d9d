import type { CloudResponse } from '@/shared/bus/requests/cloud'
import { apiRoot, type CloudHttp } from '@/shared/cloud'
import { isAccepted } from '@/shared/cloud/CloudHttp'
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

const CONFLICT = 409
const CHANGED_MEANWHILE = 412
const TRIES = 5

/** The backend holds the account's credentials, and passes these requests on to Google. */
export class GoogleCalendarService {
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
    return answer.status === CONFLICT ? this.saveEvent(calendar, event) : answer
  }

  /** Guests are joined with those that Google has at that moment, and again if one answers in between. */
  async saveEvent(
    calendar: InGoogleCalendar,
    { id, attendees: wanted, ...fields }: IdentifiedGoogleEvent,
    guests?: GuestChanges,
  ): Promise<CloudResponse<GoogleEvent>> {
    const path = pathOf(calendar, 'events', id)
    const save = (body: GoogleEvent) => this.http.request<GoogleEvent>('PATCH', path, { body })
    if (!guests && !wanted) return save(fields)

    for (let tries = 1; ; tries++) {
      const found = await this.http.request<GoogleEvent>('GET', path)
      if (!isAccepted(found) || !found.data) return found
      const { etag, attendees = [] } = found.data
      const changes = guests ?? guestChangesOf(attendees, wanted ?? [])
      const answer = await save({ ...fields, attendees: joinGuests(attendees, changes), etag })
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

function pathOf({ vaultId, integrationId, calendarId }: InGoogleCalendar, ...rest: string[]): string {
  const parts = [vaultId, 'integrations', 'google_calendar', integrationId, 'calendars', calendarId, ...rest]
  return [apiRoot, ...parts.map(encodeURIComponent)].join('/')
}
