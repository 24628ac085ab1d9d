import { INITIAL_LOAD, type GithubAccountIntegration } from '@/shared/github'
import type { IntegrationData } from '@/shared/records'
import { IntegrationItems } from '../IntegrationItems'

/** What one GitHub account has brought into its vault. */
export class GithubItems extends IntegrationItems<IntegrationData> {
  /**
   * Stores records. Answers false when the account or that repository was removed meanwhile, and then keeps none. With
   * `isQuiet` they do not count as news.
   */
  async keep(rows: { id: string }[], { repositoryId = '', isQuiet = false } = {}): Promise<boolean> {
    if (!(await this.areWanted(repositoryId))) return false
    const owned = rows.map(row => ({ ...row, integrationId: this.owner.id }))
    await this.saveAll(owned, isQuiet ? INITIAL_LOAD : undefined)
    if (await this.areWanted(repositoryId)) return true
    await this.takeBack(rows)
    return false
  }

  override async areWanted(repositoryId = ''): Promise<boolean> {
    const chosen = await this.readChosen()
    return chosen !== null && (!repositoryId || chosen.includes(repositoryId))
  }

  /** The ids of the chosen repositories. Null when the account was removed. */
  async readChosen(): Promise<string[] | null> {
    const account = (await this.readOwner()) as GithubAccountIntegration | null
    return account && account.data.repositories
  }
}
