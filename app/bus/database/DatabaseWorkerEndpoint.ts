import { DatabaseOperation } from '@/shared/constants'
import type { DatabaseQuery, GivenImage, LocalConfig, SaveOptions, StoredDocument, Vault } from '@/shared/records'
import { WorkerEndpoint } from '../WorkerEndpoint'
import { RepositoryClient } from './RepositoryClient'

/** The vault id under which the tables of the configuration are asked. */
const CONFIGURATION = ''

const changes: readonly string[] = [
  DatabaseOperation.SAVE,
  DatabaseOperation.SAVE_BULK,
  DatabaseOperation.DELETE,
  DatabaseOperation.DELETE_BULK,
  DatabaseOperation.DELETE_BATCH,
]
/** Pages are kept in another place until they are saved, and the layout of tabs is not worth a wait. */
const savedApart: readonly string[] = ['documents', 'localConfig']

/** The window's way to its stored records. */
export class DatabaseWorkerEndpoint extends WorkerEndpoint {
  readonly Documents = new RepositoryClient<StoredDocument>(this, 'documents')
  readonly Vaults = new RepositoryClient<Vault>(this, 'vaults')
  readonly LocalConfig = new RepositoryClient<LocalConfig>(this, 'localConfig')
  readonly SessionData = new RepositoryClient<{ id: string; [field: string]: unknown }>(this, 'sessionData')
  readonly Images = new RepositoryClient<GivenImage>(this, 'images')

  private runningChanges = 0

  /** Whether a change is on its way that only this window knows. */
  get isSaving(): boolean {
    return this.runningChanges > 0
  }

  override async invoke(operation: string, request?: unknown, timeout?: number): Promise<unknown> {
    const { table = '' } = (request ?? {}) as { table?: string }
    const isSavedApart = operation === DatabaseOperation.SAVE && savedApart.includes(table)
    if (!changes.includes(operation) || isSavedApart) return super.invoke(operation, request, timeout)
    this.runningChanges++
    try {
      return await super.invoke(operation, request, timeout)
    } finally {
      this.runningChanges--
    }
  }

  async list<Row>(
    vaultId: string,
    table: string,
    query?: DatabaseQuery,
    options?: { cursor?: string | null; limit?: number },
  ) {
    return ((await this.request(DatabaseOperation.LIST, table, vaultId, { query, ...options })) ?? []) as Row[]
  }

  async retrieve<Row>(vaultId: string, table: string, id: string): Promise<Row | null> {
    const record = await this.request(DatabaseOperation.RETRIEVE, table, vaultId, { id })
    return hasId(record) ? (record as Row) : null
  }

  async delete(vaultId: string, id: string, table: string, meta?: SaveOptions): Promise<void> {
    await this.request(DatabaseOperation.DELETE, table, vaultId, { entity: { id }, meta })
  }

  request(
    operation: string,
    table: string,
    vaultId = CONFIGURATION,
    fields: object = {},
    timeout?: number,
  ): Promise<unknown> {
    const request = { table, vaultId, payload: { vaultId, ...fields }, callerContext: `window/${table}` }
    return this.invoke(operation, request, timeout)
  }

  /** The code of the database worker reads the answers of the window's services from `payload`. */
  protected override wrapAdapterReply(answer: unknown): unknown {
    return { payload: answer }
  }
}

/** The worker answers {} where there is no record. */
function hasId(record: unknown): boolean {
  return typeof record === 'object' && record !== null && 'id' in record
}
