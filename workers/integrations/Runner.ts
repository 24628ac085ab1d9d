import type { Handlers } from '@/shared/bus'
import type { IntegrationsRequests } from '@/shared/bus/requests/integrations'
import type { CalendarRange } from '@/shared/dates/ranges'
import { BaseIntegration, IntegrationStatus } from '@/shared/integrations'
import type { Integration } from '@/shared/records'
import type { IntegrationContext } from './IntegrationContext'
import { IntegrationItems } from './IntegrationItems'
import { timeOfRun } from './timeOfRun'
import { VaultRecords } from './VaultRecords'

export type RunnerOperations = Partial<Handlers<IntegrationsRequests>>

/** A failure of the service, not of ours. The person gets to read its message. */
export class SourceFailure extends Error {
  constructor(
    message: string,
    readonly reason?: 'unreachable' | 'unauthorized',
  ) {
    super(message)
  }
}

/** A runner inside the worker. Most need only a `name`, a `runInterval` and `run`. */
export abstract class Runner extends BaseIntegration {
  /** The messages to "integrations" that this runner answers. */
  readonly operations: RunnerOperations = {}

  constructor(protected readonly context: IntegrationContext) {
    super()
  }

  /** Fetches and stores. Answers which fields of the integration's record have changed with that. */
  protected abstract run(integration: Integration, initial: boolean): Promise<Partial<Integration> | void>

  /** Some calendars fetch only a stretch of time. Tells whether a run is needed to show this one. */
  wantsRange?(integration: Integration, range: CalendarRange): boolean

  /** A stored interval can shorten the time between runs, but not lengthen it. */
  override shouldRun({ lastRunTimestamp, runInterval = this.runInterval }: Integration): boolean {
    return Date.now() - timeOfRun(lastRunTimestamp) > Math.min(runInterval, this.runInterval)
  }

  override manualExecute(integration: Integration): Promise<void> {
    return this.execute(integration, false)
  }

  override execute(integration: Integration, initial = false): Promise<void> {
    return this.report(integration, async () => {
      const changed = await this.run(integration, initial)
      return { lastRunTimestamp: Date.now(), ...changed }
    })
  }

  /** Does the work, and notes in the integration's record how it went. After a failure the next pass tries again. */
  protected async report(integration: Integration, work: () => Promise<Partial<Integration> | void>): Promise<void> {
    if (!(await this.saveFields(integration, { status: IntegrationStatus.PROCESSING }))) return
    try {
      const changed = await work()
      const done = { status: IntegrationStatus.SLEEP, failure: null }
      await this.saveFields(integration, { ...done, ...changed })
    } catch (error) {
      console.warn(`The run of integration ${integration.id} failed`, error)
      const isExpected = error instanceof SourceFailure
      if (!isExpected) this.context.emit('crashReport', 'trackError', error)
      const failure = isExpected ? error.message : 'Something went wrong while updating.'
      await this.saveFields(integration, { status: IntegrationStatus.ERROR, failure })
    }
  }

  /**
   * Changes only these fields of the integration's record, also within an object such as `data`. Null clears a field.
   * Answers false when the integration was removed meanwhile, since saving would bring it back.
   */
  protected async saveFields(integration: Integration, fields: Partial<Integration>): Promise<boolean> {
    if (await this.isRemoved(integration)) return false
    await this.records<Integration>('integrations', integration).save({ ...fields, id: integration.id })
    return true
  }

  protected async isRemoved(integration: Integration): Promise<boolean> {
    return !(await this.records('integrations', integration).retrieve(integration.id))
  }

  protected items<Row extends { id: string }>(
    integration: Pick<Integration, 'id' | 'vaultId'>,
    table?: string,
  ): IntegrationItems<Row> {
    return new IntegrationItems<Row>(this.context, integration, table)
  }

  protected records<Row extends { id: string }>(table: string, { vaultId }: { vaultId: string }): VaultRecords<Row> {
    return new VaultRecords<Row>(this.context, table, vaultId)
  }
}
