import type { CloudResponse } from '@/shared/bus/requests/cloud'
import { getCredentials, type JiraCredentials, type JiraIntegrationRecord, type JiraSiteRequests } from '@/shared/jira'
import { isSealedOnDevice, lockedKeyRing } from '@/shared/integrations'
import { SharedWork, type ServiceClock } from '@/shared/timing'
import type { IntegrationContext } from '../IntegrationContext'
import { SourceFailure } from '../Runner'
import type { StoredIntegration } from './StoredIntegration'

type Operation = keyof JiraSiteRequests
type Payload<Name extends Operation> = Omit<JiraSiteRequests[Name]['payload'], 'integration'>
type Data<Name extends Operation> = NonNullable<JiraSiteRequests[Name]['reply']['data']>

export const UNREACHABLE = 'Jira could not be reached.'
const REFRESHED_BEFORE_EXPIRY = 5 * 60_000
/**
 * Milliseconds. If we give up earlier, the new token can still be made, and is lost. The old one no longer works then.
 */
const REFRESH_TIMEOUT = 60_000
/** Where Jira does not say how long. */
const WAITS_WHEN_LIMITED = [1000, 5000, 20_000]

/** Jira could not be asked, or has refused. */
export class JiraFailure extends SourceFailure {
  constructor(
    message: string,
    readonly status?: number,
  ) {
    super(message, message === UNREACHABLE ? 'unreachable' : undefined)
  }
}

/** Jira says that what was asked for is not there, or not for this account. */
export function isRefusal(error: unknown): boolean {
  return error instanceof JiraFailure && (error.status === 400 || error.status === 404)
}

/** Whether Jira may have done what was asked: it did not answer, or only that something broke there. */
export function isInDoubt(error: unknown): boolean {
  return !(error instanceof JiraFailure) || (error.status ?? 0) >= 500
}

/** Whether Jira may still be at work on it, so that a look at the issue tells nothing yet. */
export function isLate(error: unknown): boolean {
  return error instanceof JiraFailure && error.status === 504
}

/** The text for the person. Any failure that does not come from Jira comes from the line to it. */
export function failureText(error: unknown): string {
  return error instanceof JiraFailure ? error.message : UNREACHABLE
}

/** Every request to Jira passes here, and gets a token that is still good. */
export class JiraAccess {
  /** Requests share one renewal, since a refresh token works only once. */
  private readonly refreshes = new SharedWork<JiraIntegrationRecord>()
  /** By integration: since when Jira wants no requests, and for how long. */
  private readonly pauses = new Map<string, { since: number; duration: number }>()

  constructor(
    private readonly context: IntegrationContext,
    readonly clock: ServiceClock,
  ) {}

  async ask<Name extends Operation>(
    stored: StoredIntegration,
    name: Name,
    payload: Payload<Name>,
    timeout?: number,
  ): Promise<Data<Name>> {
    const send = async (integration: JiraIntegrationRecord) => {
      await this.waitOut(stored)
      const request = { ...payload, integration, callerContext: 'jira/controller' }
      const answer = await this.context.invoke('cloudService', name, request as never, [], timeout)
      this.clock.hear((answer as CloudResponse).date)
      return answer as CloudResponse<Data<Name>>
    }

    let integration = await this.read(stored)
    if (shouldRefresh(integration)) integration = await this.refreshCredentials(stored, integration)
    let answer = await send(integration)
    if (answer.status === 401) answer = await send((integration = await this.refreshCredentials(stored, integration)))
    for (const wait of WAITS_WHEN_LIMITED) {
      if (answer.status !== 429) break
      this.pause(stored, answer.retryAfter ?? wait)
      answer = await send(integration)
    }
    if (answer.status === 429) this.pause(stored, answer.retryAfter ?? 0)

    if (answer.status === 401) await this.setUnauthorized(stored, integration)
    if (answer.status !== 200 || !answer.data) throw new JiraFailure(reasonOf(answer), answer.status)
    return answer.data
  }

  /** The longest that Jira has asked for counts, whichever request was told. */
  private pause({ id }: StoredIntegration, duration: number): void {
    if (duration > this.leftOf(id)) this.pauses.set(id, { since: Date.now(), duration })
  }

  /** The clock goes on while the computer sleeps. When it is set back by more than the pause, that is over. */
  private leftOf(id: string): number {
    const { since, duration } = this.pauses.get(id) ?? { since: 0, duration: 0 }
    return duration - Math.abs(Date.now() - since)
  }

  /** Waits also where another request of the account was the one too many. */
  private async waitOut({ id }: StoredIntegration): Promise<void> {
    for (;;) {
      const left = this.leftOf(id)
      if (left <= 0) return
      await new Promise(resolve => setTimeout(resolve, left))
    }
  }

  private async read(stored: StoredIntegration): Promise<JiraIntegrationRecord> {
    const integration = await stored.read()
    if (!integration || !getCredentials(integration)) throw new JiraFailure('The Jira account is not connected.')
    if (isSealedOnDevice(tokenOf(integration))) throw new JiraFailure(lockedKeyRing)
    return integration
  }

  /** Gets a new token, unless this or another device has replaced the spent one already. */
  private refreshCredentials(stored: StoredIntegration, spent: JiraIntegrationRecord): Promise<JiraIntegrationRecord> {
    return this.refreshes.run(stored.id, async () => {
      const remote = await this.getLastSyncedIntegration(stored).catch(() => null)
      const local = await this.read(stored)
      const chosen = remote && expiryOf(remote) > expiryOf(local) ? remote : local
      const isUsable = tokenOf(chosen) !== tokenOf(spent) && !shouldRefresh(chosen)
      if (isUsable && chosen === local) return local

      const credentials = isUsable ? getCredentials(chosen) : await this.requestCredentials(stored, chosen)
      await stored.update(() => ({ data: { credentials } }))
      return { ...local, data: { ...local.data, credentials } }
    })
  }

  private async requestCredentials(
    stored: StoredIntegration,
    integration: JiraIntegrationRecord,
  ): Promise<JiraCredentials> {
    const askedAt = Date.now()
    const operation = 'jira integration refresh credentials'
    const { status, data } = await this.context.invoke('cloudService', operation, { integration }, [], REFRESH_TIMEOUT)
    if (status === 403) await this.setUnauthorized(stored, integration)
    if (status !== 200 || !data) throw new JiraFailure(reasonOf({ status: status === 403 ? 401 : 500, data: null }))
    const refreshToken = data.refresh_token ?? getCredentials(integration)!.refreshToken
    return { accessToken: data.access_token, refreshToken, expiryDate: askedAt + data.expires_in * 1000 }
  }

  private async getLastSyncedIntegration({ id, vaultId }: StoredIntegration): Promise<JiraIntegrationRecord | null> {
    const request = { entity: 'integrations', payload: { id, vaultId } } as const
    const { status, data } = (await this.context.invoke('cloudService', 'cloud retrieve', request)) as CloudResponse
    if (status !== 200 || !data) return null
    const opened = await this.context.invoke('database', 'database decrypt', { data: [data as JiraIntegrationRecord] })
    return (Array.isArray(opened) && opened[0]) || null
  }

  /** Notes that Jira refuses the account, unless it was connected anew meanwhile. */
  private setUnauthorized(stored: StoredIntegration, refused: JiraIntegrationRecord): Promise<void> {
    return stored.update(now => (expiryOf(now) > expiryOf(refused) ? null : { authStatus: 'unauthorized' }))
  }
}

function tokenOf(integration: JiraIntegrationRecord): string | undefined {
  return getCredentials(integration)?.accessToken
}

function expiryOf(integration: JiraIntegrationRecord): number {
  return Number(getCredentials(integration)?.expiryDate) || 0
}

function shouldRefresh(integration: JiraIntegrationRecord): boolean {
  return expiryOf(integration) - Date.now() < REFRESHED_BEFORE_EXPIRY
}

function reasonOf({ status, data }: CloudResponse): string {
  if (status === 401) return 'The Jira account must be connected again.'
  const { errorMessages = [], errors = {} } = (data ?? {}) as {
    errorMessages?: string[]
    errors?: Record<string, string>
  }
  const told = [...errorMessages, ...Object.values(errors)].join(' ')
  return told || (status >= 500 ? UNREACHABLE : `Jira answered with the status ${status}.`)
}
