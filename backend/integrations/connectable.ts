import type { Backend } from '../Backend'
import type { OAuthTokens } from '../outside/oauth'
import type { Scope } from '../records/Records'
import type { Settings } from '../settings'
import { connectGoogleCalendar } from './google/connectGoogleCalendar'
import { LinearGrants } from './LinearGrants'

export interface Granted {
  tokens: OAuthTokens
  state: string
  scope: Scope
  /** Stands for the tokens where the backend keeps them for itself. */
  ticket: string
}

interface Connectable {
  name: string
  /** The service whose keys in the settings are used. */
  provider: keyof Settings['oauth']
  /** What the person is asked to allow. */
  query: Record<string, string>
  /** The page on which the sign-in ends, with its query. */
  finish(granted: Granted, backend: Backend): [string, Record<string, string>]
  /** Where the backend keeps the tokens: connects the account, once the application has come with the ticket. */
  connect?: (backend: Backend, scope: Scope, tokens: OAuthTokens) => Promise<void>
}

/** The services that can be connected to a vault. A tracker's tokens go to the application, a calendar's stay here. */
export const connectable: Record<string, Connectable> = {
  github: {
    name: 'Github',
    provider: 'github',
    query: { scope: 'repo read:org read:user' },
    finish: ({ tokens, state }) => ['github', { access_token: tokens.access_token, state }],
  },
  google_calendar: {
    name: 'Google Calendar',
    provider: 'google',
    query: {
      scope: ['calendarlist.readonly', 'events']
        .map(part => `https://www.googleapis.com/auth/calendar.${part}`)
        .join(' '),
      // Only with these two Google gives a lasting token, also when the account is connected again.
      access_type: 'offline',
      prompt: 'consent',
    },
    finish: ({ ticket, scope: { vaultId } }) => ['success', { type: 'gcal', ticket, vaultId }],
    connect: connectGoogleCalendar,
  },
  jira: {
    name: 'Jira',
    provider: 'jira',
    query: {
      audience: 'api.atlassian.com',
      scope: 'read:jira-work write:jira-work read:jira-user offline_access',
      prompt: 'consent',
    },
    finish: granted => ['jira', { ...expiring(granted), refresh_token: granted.tokens.refresh_token ?? '' }],
  },
  linear: {
    name: 'Linear',
    provider: 'linear',
    query: { scope: 'read,write' },
    finish(granted, { storage }) {
      new LinearGrants(storage).keep(granted.scope, granted.tokens.access_token, granted.tokens)
      return ['linear', expiring(granted)]
    },
  },
}

function expiring({ tokens: { access_token, expires_in }, scope: { vaultId } }: Granted): Record<string, string> {
  return { access_token, expiry_date: expires_in ? String(Date.now() + expires_in * 1000) : '', vaultId }
}
