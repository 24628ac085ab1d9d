import { isEqual } from 'lodash-es'
import { IntegrationAuthStatus } from '@/shared/integrations'
import type { Integration } from '@/shared/records'
import { KeyedQueue, ServiceClock } from '@/shared/timing'
import { Runner, SourceFailure } from './Runner'
import { timeOfRun } from './timeOfRun'

type Stored = Pick<Integration, 'id' | 'vaultId'>
const HOUR = 60 * 60_000

type Changed = Partial<Integration> | void

/**
 * Mirrors the issues of a service. All trackers share what is here: accounts take turns, and their tries, failures and
 * times are noted.
 */
export abstract class TrackerRunner<Account extends Integration> extends Runner {
  protected readonly clock = new ServiceClock()
  private readonly turns = new KeyedQueue()
  /** The last try of each account, on this device and since its start. */
  private readonly lastTries = new Map<string, { time: number; refused?: unknown }>()

  private readonly othersReadAt = new Map<string, number>()

  protected abstract override run(stored: Account): Promise<Changed>

  /** An account that was refused is tried again only with new credentials, which may come from another device. */
  override shouldRun({ id, authStatus, data }: Integration): boolean {
    const last = this.lastTries.get(id)
    if (!data?.credentials) return false
    const isRefused = authStatus === IntegrationAuthStatus.UNAUTHORIZED
    if (isRefused || last?.refused) return !isEqual(last?.refused, data.credentials)
    return Date.now() - timeOfRun(last?.time) >= this.runInterval
  }

  override execute(integration: Integration): Promise<void> {
    return this.runInTurn(integration, stored => this.run(stored))
  }

  override manualExecute(integration: Integration): Promise<void> {
    return this.inSight(integration, () => this.execute(integration))
  }

  /** Clears the last failure before the run, so that the person who asked sees that something happens. */
  protected async inSight(integration: Integration, run: () => Promise<void>): Promise<void> {
    if (integration.failure) await this.saveFields(integration, { failure: null })
    await run()
  }

  /**
   * Everything that is loaded for an account is done one after the other, each time with the record as it is by then.
   */
  protected inTurn(integration: Stored, work: (stored: Account) => Promise<unknown>): Promise<void> {
    return this.turns.run(integration.id, async () => {
      const stored = await this.records<Account>('integrations', integration).retrieve(integration.id)
      if (stored) await work(stored)
    })
  }

  /** Like `inTurn`, and the record tells how it went. */
  protected runInTurn(integration: Stored, work: (stored: Account) => Promise<Changed>): Promise<void> {
    return this.inTurn(integration, stored => {
      this.lastTries.set(stored.id, { time: Date.now() })
      return this.report(stored, async () => {
        const changed = await work(stored).catch((error: unknown) => this.judge(stored, error))
        return { authStatus: IntegrationAuthStatus.AUTHORIZED, ...changed }
      })
    })
  }

  /**
   * For issues that stand in pages but belong to no chosen project. Each of them takes a request, so they are read
   * again once an hour at most.
   */
  protected async onceAnHour({ id }: Stored, readOthers: () => Promise<void>): Promise<void> {
    if (Date.now() - timeOfRun(this.othersReadAt.get(id)) < HOUR) return
    await readOthers()
    this.othersReadAt.set(id, Date.now())
  }

  private async judge(tried: Integration, error: unknown): Promise<never> {
    const reason = error instanceof SourceFailure ? error.reason : undefined
    // The service was not even asked, so the next pass may try again at once.
    if (reason === 'unreachable') this.lastTries.delete(tried.id)
    if (reason === 'unauthorized') await this.markRefused(tried)
    // Read again, since the run may have renewed the credentials.
    const now = await this.records<Integration>('integrations', tried).retrieve(tried.id)
    if (now?.authStatus === IntegrationAuthStatus.UNAUTHORIZED)
      this.lastTries.set(tried.id, { time: Date.now(), refused: now.data?.credentials })
    throw error
  }

  /** Notes that the service refuses the account, unless that has got new credentials meanwhile. */
  protected async markRefused(integration: Pick<Integration, 'id' | 'vaultId'> & { data?: { credentials?: unknown } }) {
    const stored = await this.records<Integration>('integrations', integration).retrieve(integration.id)
    if (!stored || !isEqual(stored.data?.credentials, integration.data?.credentials)) return
    await this.saveFields(stored, { authStatus: IntegrationAuthStatus.UNAUTHORIZED })
  }
}
