import type { CloudResponse } from '@/shared/bus/requests/cloud'
import { apiRoot, type CloudHttp } from '@/shared/cloud'
import type { GoogleEvent, GoogleEventsPage, GoogleEventsQuery, InGoogleCalendar } from '@/shared/integrations'

/** The backend holds the account's credentials, and passes these requests on to Google. */
export class GoogleCalendarService {
  constructor(private readonly http: CloudHttp) {}

  connect({ vaultId, ticket }: { vaultId: string; ticket: string }): Promise<CloudResponse> {
    const path = `${apiRoot}/${encodeURIComponent(vaultId)}/integrations/google_calendar/connect`
    return this.http.request('POST', path, { body: { ticket } })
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

  saveEvent(calendar: InGoogleCalendar, { id, ...body }: GoogleEvent): Promise<CloudResponse<GoogleEvent>> {
    return id
      ? this.http.request('PATCH', pathOf(calendar, 'events', id), { body })
      : this.http.request('POST', pathOf(calendar, 'events'), { body })
  }

  moveEvent(calendar: InGoogleCalendar, destination: string, eventId: string): Promise<CloudResponse<GoogleEvent>> {
    return this.http.request('POST', pathOf(calendar, 'events', eventId, 'move'), { query: { destination } })
  }

  deleteEvent(calendar: InGoogleCalendar, eventId: string): Promise<CloudResponse> {
    return this.http.request('DELETE', pathOf(calendar, 'events', eventId))
  }

  /** From then on the vault's live socket tells of changes. */
  createWatch(calendar: InGoogleCalendar): Promise<CloudResponse> {
    return this.http.request('POST', pathOf(calendar, 'watch'))
  }
}

function pathOf({ vaultId, integrationId, calendarId }: InGoogleCalendar, ...rest: string[]): string {
  const parts = [vaultId, 'integrations', 'google_calendar', integrationId, 'calendars', calendarId, ...rest]
  return [apiRoot, ...parts.map(encodeURIComponent)].join('/')
}
