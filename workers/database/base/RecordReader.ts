import type { AssistantIndex, EntityType, SearchIndex } from '@/shared/constants'
import type { DatabaseQuery, Vault } from '@/shared/records'
import type { WorkerContext } from '../context'
import type { RecordWriter } from '../device/DeviceEntityWriter'
import { PassThroughParser, type RecordParser } from '../device/parsers'
import type { VaultPaths } from '../databases/VaultPaths'
import type { Database } from '../layer/Database'
import type { TableReader } from '../layer/Table'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { DatagramType, type FieldEncryption } from '../sealing/FieldEncryption'
import { processQuery } from './query'
import { readPage } from './records/readPage'

/** What a repository is set to, and how it answers questions about its table. */
export abstract class RecordReader<Row extends { id: string }> {
  abstract readonly tableName: string
  /** The records live as files in the vault folder: their bodies are kept as markdown too. */
  shouldStoreLocally = false
  /** The store module that is told of the changes. */
  entity = 'base'
  /** The field that holds the record's body; empty for records without one. */
  contentKey = 'description'
  pageSize = 1000
  /** More changes than this go to the store at once. */
  batchSize = 200
  /** The beginnings of ids, up to the first "/", that are indexed for search; none for all. */
  searchableEntities: string[] = []
  searchIndex?: SearchIndex
  vectorIndex?: AssistantIndex
  parserIndex?: EntityType
  writer?: RecordWriter<Row>
  parser: RecordParser = new PassThroughParser()
  encryption: FieldEncryption

  readonly clientId: string
  readonly isDesktop: boolean

  constructor(readonly context: WorkerContext) {
    this.clientId = context.$config.clientId
    this.isDesktop = context.$config.platform === 'desktop'
    this.encryption = createFieldEncryption(context, DatagramType.NONE, [])
  }

  database(vaultId: string): Database {
    return this.context.$deviceService.vaultDatabases.require(vaultId)
  }

  table(vaultId: string): TableReader<Row> {
    return this.database(vaultId).table<Row>(this.tableName)
  }

  /** The record of the vault; null for the tables of the configuration database. */
  vault(vaultId: string): Vault | null {
    return this.context.$deviceService.vaultDatabases.getVaultDatabase(vaultId)?.vault ?? null
  }

  /** The file paths of the vault's records. */
  paths(vaultId: string): VaultPaths | null {
    return this.context.$deviceService.vaultDatabases.getVaultDatabase(vaultId)?.paths ?? null
  }

  /** Whether the window's store holds these records: those of the open vault, and the configuration. */
  isShown(vaultId: string): boolean {
    return this.context.$deviceService.configDatabase.isActiveVault(vaultId)
  }

  /** Opens sealed records and answers the others as they are. */
  open(vaultId: string, records: Row[]): Promise<Row[]> {
    return records.length > 0 ? this.encryption.decryptData(vaultId, records) : Promise.resolve(records)
  }

  async retrieve(vaultId: string, id: string, { decrypt = true } = {}): Promise<Row | null> {
    const record = await this.table(vaultId).get(id)
    if (!record || !decrypt) return record
    return (await this.open(vaultId, [record]))[0] ?? record
  }

  /** Without a cursor the whole table; with one a page: the first (null) or the one after an id. */
  async list(
    vaultId: string,
    _query?: unknown,
    filter: (record: Row) => boolean = () => true,
    cursor?: string | null,
    limit = this.pageSize,
  ): Promise<Row[]> {
    if (cursor !== undefined) return this.listPage(vaultId, cursor, limit, filter)
    return this.open(vaultId, (await this.table(vaultId).list()).filter(filter))
  }

  async listByIds(vaultId: string, ids: string[]): Promise<Row[]> {
    return this.open(vaultId, await this.table(vaultId).getExisting([...new Set(ids)]))
  }

  async listByFilepath(vaultId: string, filepaths: string[]): Promise<Row[]> {
    const paths = new Set(filepaths)
    if (this.database(vaultId).hasIndex(this.tableName, 'filepath')) {
      return this.open(vaultId, await this.table(vaultId).listByIndex('filepath', [...paths]))
    }
    return this.list(vaultId, undefined, record => paths.has((record as { filepath?: string }).filepath ?? ''))
  }

  /** One indexed field that is to equal a text spares the look at every record. */
  async listByQuery(vaultId: string, query: DatabaseQuery): Promise<Row[]> {
    const matches = this.processQuery(query)
    const index = Object.keys(query).find(field => this.database(vaultId).hasIndex(this.tableName, field))
    const values = index ? [query[index]!.eq].flat() : [undefined]
    if (!index || !values.every(value => typeof value === 'string')) return this.list(vaultId, undefined, matches)
    const found = await this.table(vaultId).listByIndex(index, [...new Set(values)])
    return this.open(vaultId, found.filter(matches))
  }

  /** Page after page in the order of the ids; an empty one marks the end. */
  async *listPaginated(
    vaultId: string,
    cursor: string | null = null,
    pageSize = this.pageSize,
    filter?: (record: Row) => boolean,
  ): AsyncGenerator<Row[]> {
    let page: Row[]
    do {
      page = await this.listPage(vaultId, cursor, pageSize, filter)
      cursor = page.at(-1)?.id ?? null
      yield page
    } while (page.length > 0)
  }

  /** What a save sets. Where a field is a record of its own, a repository may lay it over the stored one. */
  mergeFields(change: { id: string } & Partial<Row>, _stored: Row | null): { id: string } & Partial<Row> {
    return change
  }

  processQuery(query: DatabaseQuery): (record: object) => boolean {
    return processQuery(query)
  }

  private async listPage(
    vaultId: string,
    after: string | null,
    limit: number,
    filter?: (record: Row) => boolean,
  ): Promise<Row[]> {
    return this.open(vaultId, await readPage(this.table(vaultId), after, limit, filter))
  }
}
