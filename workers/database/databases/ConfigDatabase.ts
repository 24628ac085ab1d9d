import { ChangeType, type ChangeRecord, type User, type Vault } from '@/shared/records'
import type { WorkerContext } from '../context'
import { Database } from '../layer/Database'
import type { DatabaseSchema } from '../layer/schema'
import { DatabaseSync } from '../sync/DatabaseSync'
import { CLOUD_STATES, cloudStatesSchema } from '../sync/protocol/cloudStates'

const CONFIG_DATABASE_NAME = 'velnor-config-database'
export const CONFIG_DATABASE_VERSION = 3.1
const ACTIVE_VAULT = '_activeVault'

const schema: DatabaseSchema = {
  version: CONFIG_DATABASE_VERSION,
  tables: {
    vaults: { indexes: { name: {}, type: {} } },
    users: {},
    appSettings: {},
    recoveryKeys: {},
    [ACTIVE_VAULT]: {},
    _sessionData: {},
    [CLOUD_STATES]: cloudStatesSchema,
  },
}

/** What belongs to the installation: its vaults, which of them is open, the account and the settings. */
export class ConfigDatabase extends Database {
  readonly sync: DatabaseSync
  /** As last read or set; undefined before. */
  private activeVaultId: string | null | undefined

  constructor(private readonly context: WorkerContext) {
    super(CONFIG_DATABASE_NAME, schema)
    this.sync = new DatabaseSync(context, this, '')
    // Needed by everything, so it is opened again at once when the browser has closed it.
    context.$deviceService.storage.followVersion(this)
    context.$deviceService.storage.follow(this)
    this.on('changes', changes => {
      this.relayUsers(changes).catch((error: unknown) => this.report(error))
    })
  }

  /** False when it cannot be opened, such as on a full disk. */
  async initialize(): Promise<boolean> {
    try {
      await this.open()
      return true
    } catch (error) {
      this.report(error)
      return false
    }
  }

  async retrieveActiveVault(): Promise<{ id: string } | null> {
    if (this.activeVaultId === undefined) {
      const [row] = await this.table<{ id: string }>(ACTIVE_VAULT).list({ limit: 1 })
      this.activeVaultId ??= row?.id ?? null
    }
    return this.activeVaultId ? { id: this.activeVaultId } : null
  }

  /** The vault that was open last. When it is gone, or none was, the first one takes its place. */
  async getActiveVault(): Promise<Vault | null> {
    const active = await this.retrieveActiveVault()
    const vaults = await this.table<Vault>('vaults').list()
    const vault = vaults.find(({ id }) => id === active?.id)
    if (vault || !vaults[0]) return vault ?? null

    await this.setActiveVault(vaults[0].id)
    return vaults[0]
  }

  /** In one transaction: calls that overlap leave one row. */
  async setActiveVault(id: string): Promise<void> {
    await this.write([ACTIVE_VAULT], {}, async transaction => {
      const table = transaction.table<{ id: string }>(ACTIVE_VAULT)
      await table.deleteMany((await table.list()).map(row => row.id))
      await table.put({ id })
    })
    this.activeVaultId = id
  }

  isActiveVault(id: string): boolean {
    return this.activeVaultId === id
  }

  private async relayUsers(changes: ChangeRecord[]): Promise<void> {
    const own = changes.filter(change => change.table === 'users') as unknown as ChangeRecord<User>[]
    for (const { type, key, obj } of own) {
      // Where the system offers no safe place for secrets, the credentials are in memory alone.
      const [user] = obj ? await this.context.$deviceService.Users.open('', [obj]) : []
      if (!user) this.context.emit('store', 'dispatch:user/indexedDBDelete', key)
      else if (type === ChangeType.CREATE) this.context.emit('store', 'dispatch:user/indexedDBCreate', user)
      else this.context.emit('store', 'dispatch:user/indexedDBUpdate', user)
    }
  }

  private report(error: unknown): void {
    console.error(error)
    this.context.emit('crashReport', 'trackError', error)
  }
}
