import type { CalendarRange } from '@/shared/dates/ranges'
import { IntegrationStatus } from '@/shared/integrations'
import type { Integration, Vault } from '@/shared/records'
import type { IntegrationContext } from './IntegrationContext'
import type { Runner } from './Runner'
import { VaultRecords } from './VaultRecords'

/** Runs every integration through the runner of its type, and none twice at a time. */
export class IntegrationProcessor {
  /** The integrations that run now. The status in their records would hold them up for good after a crash. */
  private readonly running = new Set<string>()
  /**
   * Integrations that were asked for while they ran. They run once more, since the first run may have read too early
   * for what the asker wants to see.
   */
  private readonly askedAgain = new Set<string>()

  constructor(
    private readonly context: IntegrationContext,
    private readonly runners: readonly Runner[],
  ) {}

  /** One periodic pass over every vault. */
  async process(initial = false): Promise<void> {
    const vaults = await new VaultRecords<Vault>(this.context, 'vaults', '').list().catch(logFailure('The vaults'))
    await Promise.all(
      (vaults ?? []).map(({ id }) =>
        this.forEachIn(id, async (integration, runner) => {
          if (this.running.has(integration.id)) return
          if (initial && isCutOff(integration)) await this.run(integration, () => runner.manualExecute(integration))
          else if (runner.shouldRun(integration))
            await this.run(integration, () => runner.execute(integration, initial))
        }),
      ),
    )
  }

  async manualProcessIntegration(vaultId: string, id: string): Promise<void> {
    const integration = await this.integrationsOf(vaultId)
      .retrieve(id)
      .catch(logFailure(`Integration ${id}`))
    const runner = integration && this.runnerOf(integration)
    if (runner) await this.runManually(integration, runner)
  }

  manualProcessVault(vaultId: string): Promise<void> {
    return this.forEachIn(vaultId, (integration, runner) => this.runManually(integration, runner))
  }

  /** Called when a calendar of the vault shows this stretch of time. */
  processRange(vaultId: string, range: CalendarRange): Promise<void> {
    return this.forEachIn(vaultId, async (integration, runner) => {
      if (runner.wantsRange?.(integration, range)) await this.runManually(integration, runner)
    })
  }

  private async runManually(integration: Integration, runner: Runner): Promise<void> {
    if (this.running.has(integration.id)) this.askedAgain.add(integration.id)
    else await this.run(integration, () => runner.manualExecute(integration))
  }

  private async run({ id, vaultId }: Integration, work: () => Promise<void>): Promise<void> {
    this.running.add(id)
    await work().catch(logFailure(`Integration ${id}`))
    this.running.delete(id)
    if (this.askedAgain.delete(id)) await this.manualProcessIntegration(vaultId, id)
  }

  /** All run side by side, so that one that takes long stops no other. A locked vault runs when it is unlocked. */
  private async forEachIn(
    vaultId: string,
    work: (integration: Integration, runner: Runner) => Promise<void>,
  ): Promise<void> {
    const isLocked = await this.context
      .invoke('database', 'database is vault locked', { vaultId })
      .catch(logFailure(`Vault ${vaultId}`))
    if (isLocked !== false) return
    const integrations = await this.integrationsOf(vaultId)
      .list()
      .catch(logFailure(`Vault ${vaultId}`))
    await Promise.all(
      (integrations ?? []).map(async integration => {
        const runner = this.runnerOf(integration)
        if (runner) await work(integration, runner).catch(logFailure(`Integration ${integration.id}`))
      }),
    )
  }

  private runnerOf({ type }: Integration): Runner | undefined {
    return this.runners.find(({ name }) => name === type)
  }

  private integrationsOf(vaultId: string): VaultRecords<Integration> {
    return new VaultRecords(this.context, 'integrations', vaultId)
  }
}

function isCutOff({ status }: Integration): boolean {
  return status === IntegrationStatus.PROCESSING || status === IntegrationStatus.QUEUED
}

function logFailure(subject: string): (error: unknown) => undefined {
  return error => void console.error(`${subject} could not be processed`, error)
}
