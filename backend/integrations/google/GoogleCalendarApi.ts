import type { Backend } from '../../Backend'
import { Refusal } from '../../http/Refusal'
import { ShortMemory } from '../../http/ShortMemory'
import { renewTokens } from '../../outside/oauth'
import type { Scope } from '../../records/Records'
import { GoogleGrants } from './GoogleGrants'

interface GoogleRequest {
  method: string
  /** The parts of the path, not yet escaped. */
  path: string[]
  query?: Record<string, string>
  body?: unknown
  /** Google then refuses with 412 when the event has changed since. */
  etag?: string | null
}

/** Milliseconds, and a little less than the hour for which Google's access tokens are good. */
const ACCESS_TOKEN_LIFE = 50 * 60_000

/** Asks Google Calendar in the name of a connected account. 403 means that it has to be connected again. */
export class GoogleCalendarApi {
  private readonly grants: GoogleGrants
  /** Found by the refresh token from which each was made. */
  private readonly accessTokens = new ShortMemory<string>(ACCESS_TOKEN_LIFE)

  constructor(private readonly backend: Backend) {
    this.grants = new GoogleGrants(backend)
  }

  async ask(scope: Scope, integrationId: string, request: GoogleRequest): Promise<unknown> {
    const keys = this.backend.settings.oauth.google
    const refreshToken = this.grants.refreshTokenOf(scope, integrationId)
    if (!keys || !refreshToken) throw new Refusal(403, 'the account must be connected again')

    const known = this.accessTokens.get(refreshToken)
    let response = known ? await this.send(known, request) : null
    if (!response || response.status === 401) {
      const { access_token } = await renewTokens(keys, refreshToken)
      response = await this.send(this.accessTokens.set(refreshToken, access_token), request)
    }
    const text = await response.text()
    if (!response.ok) throw new Refusal(statusOf(response.status, text), `Google answered ${response.status}`)
    return text ? JSON.parse(text) : {}
  }

  private send(token: string, { method, path, query, body, etag }: GoogleRequest): Promise<Response> {
    const address = [this.backend.settings.googleCalendarApiUrl, ...path.map(encodeURIComponent)].join('/')
    return fetch(`${address}?${new URLSearchParams(query)}`, {
      method,
      headers: {
        Authorization: `Bearer ${token}`,
        'Content-Type': 'application/json',
        ...(etag && { 'If-Match': etag }),
      },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(20_000),
    }).catch((error: Error) =>
      Promise.reject(new Refusal(error.name === 'TimeoutError' ? 504 : 502, 'Google does not answer')),
    )
  }
}

/**
 * Google's 401 would tell the application that its own token has ended. And Google also answers 403 when there were too
 * many requests, which is no refusal.
 */
function statusOf(status: number, text: string): number {
  if (status === 403 && /usageLimits|LimitExceeded|quotaExceeded/.test(text)) return 429
  if (status === 401) return 403
  return status >= 500 ? 502 : status
}
