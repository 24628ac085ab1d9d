import type { Integration } from '@/shared/records'
import type { IntegrationContext } from './IntegrationContext'
import { VaultRecords, type Change } from './VaultRecords'

/** What one integration has brought into its vault. */
export class IntegrationItems<Row extends { id: string }> extends VaultRecords<Row> {
  private readonly integrations: VaultRecords<Integration>

  constructor(
    context: Pick<IntegrationContext, 'invoke'>,
    protected readonly owner: Pick<Integration, 'id' | 'vaultId'>,
    table = 'integrationsData',
  ) {
    super(context, table, owner.vaultId)
    this.integrations = new VaultRecords(context, 'integrations', owner.vaultId)
  }

  listOwn(): Promise<Row[]> {
    return this.listByQuery({ integrationId: { eq: this.owner.id } })
  }

  /** Removes the items again if the integration was removed meanwhile. Nobody else ever would. */
  async store(toSave: Change<Row>[], toDelete: { id: string }[] = []): Promise<void> {
    await this.saveAll(toSave)
    await this.deleteAll(toDelete)
    if (toSave.length > 0 && !(await this.areWanted())) await this.takeBack(toSave)
  }

  /** Removes what was stored too late. Another account may have brought the same items by now: those stay. */
  protected async takeBack(stored: { id: string }[]): Promise<void> {
    const present: { id: string; integrationId?: string | null }[] = await this.listByIds(stored.map(({ id }) => id))
    await this.deleteAll(present.filter(({ integrationId }) => integrationId === this.owner.id))
  }

  async areWanted(): Promise<boolean> {
    return (await this.readOwner()) !== null
  }

  protected readOwner(): Promise<Integration | null> {
    return this.integrations.retrieve(this.owner.id)
  }
}
