import { randomUUID } from 'node:crypto'
import type { calendar_v3 } from '@googleapis/calendar'
import { IntegrationType } from '@/shared/constants'
import { createIntegrationRecord } from '@/shared/integrations/BaseIntegration'
import type { Integration } from '@/shared/records'
import type { Backend } from '../../Backend'
import { askProvider, type OAuthTokens } from '../../outside/oauth'
import type { Scope } from '../../records/Records'
import { GoogleGrants } from './GoogleGrants'

const RUN_INTERVAL = 10 * 60_000

/**
 * Keeps the account's token, and makes a record of the integration in the vault. When the account was connected before,
 * its record stays as it is: by now a device may have sealed it.
 */
export async function connectGoogleCalendar(backend: Backend, scope: Scope, tokens: OAuthTokens): Promise<void> {
  const { live, records, settings } = backend
  const entries = await listCalendars(settings.googleCalendarApiUrl, tokens.access_token)
  const email = entries.find(({ primary }) => primary)?.id
  const refreshToken = tokens.refresh_token
  if (!email || !refreshToken) throw new Error('Google has not given lasting access to the calendars')
  if (!records.hasVault(scope.userId, scope.vaultId)) throw new Error('The vault is gone')

  const grants = new GoogleGrants(backend)
  const known = grants.integrationOf(scope, email) ?? findRecordOf(records, scope, email)
  const id = known ?? randomUUID()
  const calendars = entries.map(
    ({ id, summary, summaryOverride, backgroundColor, accessRole, primary, selected, defaultReminders }) => ({
      ...{ id, backgroundColor, accessRole, primary, defaultReminders },
      summary: summaryOverride ?? summary,
      selected: Boolean(selected || primary),
    }),
  )
  const record = {
    ...createIntegrationRecord(scope.vaultId, IntegrationType.GOOGLE_CALENDAR, RUN_INTERVAL),
    ...{ id, lastRunTimestamp: 0, data: { googleAccountEmail: email, calendars, state: 'loading' } },
  }
  if (!known) records.create(scope, 'integrations', [record])
  grants.keep(scope, id, email, refreshToken)
  live.announce(scope, 'integrations')
}

/** A vault that has left the cloud and come back still has the record, but the account's tokens are gone. */
function findRecordOf(records: Backend['records'], scope: Scope, email: string): string | undefined {
  const { entries } = records.list(scope, 'integrations', { since: 0, isDeleted: false })
  const integrations = [...entries].map(text => JSON.parse(text) as Integration)
  return integrations.find(({ data }) => data?.googleAccountEmail === email)?.id
}

async function listCalendars(api: string, token: string): Promise<calendar_v3.Schema$CalendarListEntry[]> {
  const entries: calendar_v3.Schema$CalendarListEntry[] = []
  for (let pageToken: string | null | undefined = ''; typeof pageToken === 'string';) {
    const query = new URLSearchParams(pageToken ? { pageToken } : {})
    const page = (await askProvider(`${api}/users/me/calendarList?${query}`, {
      token,
    })) as calendar_v3.Schema$CalendarList
    entries.push(...(page.items ?? []))
    pageToken = page.nextPageToken
  }
  return entries
}
