import { randomUUID } from 'node:crypto'
import { IntegrationType } from '@/shared/constants'
import { createIntegrationRecord } from '@/shared/integrations/BaseIntegration'
import type { Integration } from '@/shared/records'
import type { Backend } from '../../Backend'
import { askProvider, type OAuthTokens } from '../../outside/oauth'
import type { Scope } from '../../records/Records'
import { GoogleGrants } from './GoogleGrants'
import { listCalendars } from './listCalendars'

const RUN_INTERVAL = 10 * 60_000

/**
 * Keeps the account's token, and makes a record of the integration in the vault. When the account was connected before,
 * its record stays as it is: by now a device may have sealed it.
 */
export async function connectGoogleCalendar(backend: Backend, scope: Scope, tokens: OAuthTokens): Promise<void> {
  const { live, records, settings } = backend
  const api = `${settings.googleCalendarApiUrl}/users/me/calendarList`
  const calendars = await listCalendars(query =>
    askProvider(`${api}?${new URLSearchParams(query)}`, { token: tokens.access_token }),
  )
  const email = calendars.find(({ primary }) => primary)?.id
  const refreshToken = tokens.refresh_token
  if (!email || !refreshToken) throw new Error('Google has not given lasting access to the calendars')
  if (!records.hasVault(scope.userId, scope.vaultId)) throw new Error('The vault is gone')

  const grants = new GoogleGrants(backend)
  const known = grants.integrationOf(scope, email) ?? findRecordOf(records, scope, email)
  const id = known ?? randomUUID()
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
