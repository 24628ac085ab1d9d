import type { calendar_v3 } from '@googleapis/calendar'
import type { GoogleCalendarEntry } from '@/shared/integrations'

/** All calendars of an account, under the names that it gives them. `ask` fetches a page of Google's list. */
export async function listCalendars(
  ask: (query: Record<string, string>) => Promise<unknown>,
): Promise<GoogleCalendarEntry[]> {
  const entries: calendar_v3.Schema$CalendarListEntry[] = []
  for (let pageToken: string | null | undefined = ''; typeof pageToken === 'string';) {
    const page = (await ask(pageToken ? { pageToken } : {})) as calendar_v3.Schema$CalendarList
    entries.push(...(page.items ?? []))
    pageToken = page.nextPageToken
  }
  return entries.map(
    ({ id, summary, summaryOverride, backgroundColor, accessRole, primary, selected, defaultReminders }) => ({
      ...{ id: id ?? '', backgroundColor, accessRole, primary, defaultReminders },
      summary: summaryOverride ?? summary,
      selected: Boolean(selected || primary),
    }),
  )
}
