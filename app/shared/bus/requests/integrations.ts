import type { RuntimeConfig } from '../../config'
import type { GithubRequests } from '../../github'
import type { GoogleEventChanges, GoogleOutcome } from '../../integrations'
import type { LinearIntegrationsRequests } from '../../linear'
import type { Request } from '../requests'
import type { JiraRunRequests } from '../../jira'

/** A calendar shows the day, week or month around the date. */
export interface CalendarRangeChange {
  vaultId: string
  date: Date
  calendarType: 'day' | 'week' | 'month'
}

/** The worker answers those that begin with "integrations"; each of the others belongs to a runner. */
export interface IntegrationsRequests extends JiraRunRequests, GithubRequests, LinearIntegrationsRequests {
  'integrations initialize': Request<RuntimeConfig, void>
  /** Begins the periodic runs; a second call does nothing. */
  'integrations start': Request<unknown, void>
  'integrations emit': Request<{ event: string; payload?: unknown }, void>
  /** Without an id: every integration of the vault. */
  'integrations manual run': Request<{ vaultId: string; id?: string }, void>

  /** These three answer whether Google took the change. */
  'google integration save event': Request<GoogleEventChanges['google integration save event'], GoogleOutcome>
  'google integration move event': Request<GoogleEventChanges['google integration move event'], GoogleOutcome>
  'google integration delete event': Request<GoogleEventChanges['google integration delete event'], GoogleOutcome>

  /** The backend's notices that something has changed at the service, with whatever else they say. */
  'google integration watch emit': Request<{ vaultId: string; integrationId?: string; calendarId?: string }, void>
  'jira integration watch emit': Request<{ vaultId: string }, void>
}
