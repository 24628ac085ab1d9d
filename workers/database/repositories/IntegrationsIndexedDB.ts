import { isEqual, pick } from 'lodash-es'
import { IntegrationType } from '@/shared/constants'
import { DatagramType } from '@/shared/encryption/DatagramType'
import { IntegrationAuthStatus } from '@/shared/integrations'
import { ChangeType, TOLD_TO_ALL, type ChangeRecord, type Integration, type SaveOptions } from '@/shared/records'
import { BaseIndexedDB, type Fields } from '../base/BaseIndexedDB'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { DeviceSecrets } from '../sealing/DeviceSecrets'
import { keepSealInData } from '../sealing/IntegrationEncryption'
import { followGithub } from './integrations/followGithub'
import { followJira } from './integrations/followJira'
import { followLinear, prepareLinear } from './integrations/followLinear'
import { mergeRecords } from './integrations/mergeRecords'

/** What integrations have brought into the vault. */
const tablesWithItems = ['events', 'googleCalendarEvents', 'integrationsData']

/** The connected accounts and calendar sources of a vault. A change of one sets the integrations worker to work. */
export class IntegrationsIndexedDB extends BaseIndexedDB<Integration> {
  override readonly tableName = 'integrations'
  override entity = 'integration'
  override encryption = keepSealInData(createFieldEncryption(this.context, DatagramType.INTEGRATION))
  private readonly secrets = new DeviceSecrets(this.context)

  override sealForDevice<Stored extends Fields<Integration>>(records: Stored[]): Promise<Stored[]> {
    return Promise.all(records.map(record => this.secrets.seal(record)))
  }

  override openForCloud(records: Integration[]): Promise<Integration[]> {
    return Promise.all(records.map(record => this.secrets.open(record)))
  }

  override async open(vaultId: string, records: Integration[]): Promise<Integration[]> {
    return this.openForCloud(await super.open(vaultId, records))
  }

  override async decryptChanges(
    vaultId: string,
    changes: ChangeRecord<Integration>[],
  ): Promise<ChangeRecord<Integration>[]> {
    const open = async ({ obj, oldObj, mods, ...change }: ChangeRecord<Integration>) => ({
      ...change,
      obj: obj && (await this.secrets.open(obj)),
      oldObj: oldObj && (await this.secrets.open(oldObj)),
      mods: mods && (await this.secrets.open(mods)),
    })
    return Promise.all((await super.decryptChanges(vaultId, changes)).map(open))
  }

  override mergeFields(change: Fields<Integration>, stored: Integration | null): Fields<Integration> {
    return pick(mergeRecords(change, stored), Object.keys(change)) as Fields<Integration>
  }

  /**
   * A new integration always names its type. A change without one that finds no integration comes late, for one that was
   * removed.
   */
  override settleChange(change: Fields<Integration>, stored: Integration | null): Fields<Integration> | null {
    return stored || change.type ? super.settleChange(change, stored) : null
  }

  override save(vaultId: string, integration: Fields<Integration>, options?: SaveOptions): Promise<Integration> {
    return super.save(vaultId, integration, { ...options, writeToDevice: true, keepStatus: true })
  }

  override saveBulk(
    vaultId: string,
    integrations: Fields<Integration>[],
    options?: SaveOptions,
  ): Promise<Integration[]> {
    const stamp = options?.updatedAt === false ? {} : { updatedAt: new Date().toISOString() }
    const stamped = integrations.map(integration => ({ ...integration, ...stamp }))
    return super.saveBulk(vaultId, stamped, { ...options, writeToDevice: true })
  }

  /**
   * Deletes the integration and all that it has brought, in one transaction. Nobody could remove an event any more
   * whose calendar is gone.
   */
  override async delete(vaultId: string, integration: Fields<Integration>): Promise<Fields<Integration>> {
    const { id } = integration
    await this.writes.inTurn(vaultId, [id], () => this.deleteWithItems(vaultId, id))
    return integration
  }

  /** The integration was deleted on another device. */
  async afterDeleteCleanUp(vaultId: string, { id }: Integration): Promise<void> {
    await this.delete(vaultId, { id })
  }

  override async subprocessLocalChanges(vaultId: string, change: ChangeRecord<Integration>): Promise<void> {
    this.context.emit('analytics', 'ping', this.tableName)
    this.context.emit('deviceService', 'notification:updateIntegration', { vaultId, change })
    const { type, obj } = change
    if (type === ChangeType.CREATE && obj?.type === IntegrationType.LINEAR) await prepareLinear(this.context, obj)
    await this.followUpdate(vaultId, change)
  }

  override async subprocessRemoteChanges(vaultId: string, change: ChangeRecord<Integration>): Promise<void> {
    this.context.emit('deviceService', 'notification:updateIntegration', { vaultId, change })
    const { type, obj: config } = change
    if (type === ChangeType.CREATE && config) await this.load(config)
    await this.admitAgain(vaultId, change)
    await this.followUpdate(vaultId, change)
  }

  /** An integration that was connected elsewhere runs at once in the open vault. */
  override syncToStore(vaultId: string, change: ChangeRecord<Integration>): void {
    super.syncToStore(vaultId, change)
    if (change.type === ChangeType.CREATE && change.source !== this.clientId) {
      this.context.emit('integrations', 'integrations manual run', { vaultId, id: change.key })
    }
  }

  /** Credentials were refused here, and another device has brought new ones: these are tried. */
  private async admitAgain(vaultId: string, { key, obj, oldObj }: ChangeRecord<Integration>): Promise<void> {
    const wasRefused = obj?.authStatus === IntegrationAuthStatus.UNAUTHORIZED
    if (!wasRefused || isEqual(obj.data?.['credentials'], oldObj?.data?.['credentials'])) return
    await this.save(vaultId, { id: key, authStatus: IntegrationAuthStatus.AUTHORIZED, failure: null })
  }

  private async load(config: Integration): Promise<void> {
    if (config.type === IntegrationType.LINEAR) await prepareLinear(this.context, config)
    if (config.type === IntegrationType.JIRA)
      this.context.emit('integrations', 'jira integration get metadata', { config })
    if (config.type === IntegrationType.GITHUB)
      this.context.emit('integrations', 'github integration initialize', { config })
  }

  private async followUpdate(vaultId: string, { type, obj, oldObj }: ChangeRecord<Integration>): Promise<void> {
    if (type !== ChangeType.UPDATE || !obj || !oldObj) return
    if (obj.type === IntegrationType.LINEAR) await followLinear(this.context, vaultId, obj, oldObj)
    if (obj.type === IntegrationType.JIRA) await followJira(this.context, vaultId, obj, oldObj)
    if (obj.type === IntegrationType.GITHUB) followGithub(this.context, obj, oldObj)
  }

  private async deleteWithItems(vaultId: string, id: string): Promise<void> {
    const tables = [this.tableName, ...tablesWithItems]
    await this.database(vaultId).write(tables, { source: TOLD_TO_ALL }, async transaction => {
      await transaction.table(this.tableName).delete(id)
      for (const name of tablesWithItems) {
        const table = transaction.table<{ id: string; integrationId?: string | null }>(name)
        const items = (await table.list()).filter(({ integrationId }) => integrationId === id)
        await table.deleteMany(items.map(item => item.id))
      }
    })
  }
}
