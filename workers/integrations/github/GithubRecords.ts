import { INITIAL_LOAD, type GithubAccountIntegration } from '@/shared/github'
import type { IntegrationData } from '@/shared/records'
import type { IntegrationContext } from '../IntegrationContext'
import { VaultRecords } from '../VaultRecords'

/** What one GitHub account has brought into its vault. */
export class GithubRecords {
  readonly table: VaultRecords<IntegrationData>
  private readonly accounts: VaultRecords<GithubAccountIntegration>

  constructor(
    context: IntegrationContext,
    private readonly integration: GithubAccountIntegration,
  ) {
    this.table = new VaultRecords(context, 'integrationsData', integration.vaultId)
    this.accounts = new VaultRecords(context, 'integrations', integration.vaultId)
  }

  /**
   * False when the account, or the repository that is named, has been removed meanwhile: then nothing stays. What is
   * stored quietly is no news.
   */
  async store(rows: { id: string }[], { repositoryId = '', isQuiet = false } = {}): Promise<boolean> {
    if (!(await this.isWanted(repositoryId))) return false
    const owned = rows.map(row => ({ ...row, integrationId: this.integration.id }))
    await this.table.saveAll(owned, isQuiet ? INITIAL_LOAD : undefined)
    if (await this.isWanted(repositoryId)) return true
    await this.table.deleteAll(rows)
    return false
  }

  async isWanted(repositoryId: string): Promise<boolean> {
    const account = await this.accounts.retrieve(this.integration.id)
    return account !== null && (!repositoryId || account.data.repositories.includes(repositoryId))
  }
}
