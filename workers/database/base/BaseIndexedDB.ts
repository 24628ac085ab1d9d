import type { AssistantIndex, EntityType, SearchIndex } from '@/shared/constants'
import type { ChangeRecord, DatabaseQuery, SaveOptions, Vault } from '@/shared/records'
import type { WorkerContext } from '../context'
import type { DeviceEntityWriter, FileEntity } from '../device/DeviceEntityWriter'
import type { RecordParser } from '../device/parsers'
import type { Database } from '../layer/Database'
import type { TableReader } from '../layer/Table'
import type { FieldEncryption } from '../sealing/FieldEncryption'

export interface ProgressReporter {
  increaseTotal(count: number): void
  progress(count: number): void
}

/** A file as the importer read it, on its way to a record. */
export interface ReadFile {
  id: string
  name: string
  /** The body as the editor's HTML, and as it stands in the file. */
  content: string
  mdContent?: string
  filepath: string
  parentId?: string | null
  kind?: string
  metadata: Record<string, unknown>
}

/** A record whole, or only the fields that change. */
export type Fields<Row> = Partial<Row> & { id: string }

/**
 * The repository of one table, for every vault. A table's own repository sets the fields and overrides the hooks;
 * the tables of the configuration database are asked with an empty vault id.
 */
export declare abstract class BaseIndexedDB<Row extends { id: string }> {
  /** The records live as files in the vault folder. */
  shouldStoreLocally: boolean
  /** The store module that is told of the changes. */
  entity: string
  /** The field that holds the record's body; empty for records without one. */
  contentKey: string
  pageSize: number
  batchSize: number
  searchableEntities: string[]
  searchIndex?: SearchIndex
  vectorIndex?: AssistantIndex
  parserIndex?: EntityType
  readonly clientId: string
  readonly isDesktop: boolean
  readonly context: WorkerContext
  parser: RecordParser
  encryption: FieldEncryption
  writer?: DeviceEntityWriter<Row>

  constructor(context: WorkerContext)

  abstract readonly tableName: string
  database(vaultId: string): Database
  table(vaultId: string): TableReader<Row>
  initialize(vaultId: string): Promise<void>

  retrieve(vaultId: string, id: string, options?: { decrypt?: boolean }): Promise<Row | null>
  list(vaultId: string, query?: unknown, filter?: (record: Row) => boolean, cursor?: string | null): Promise<Row[]>
  listByIds(vaultId: string, ids: string[]): Promise<Row[]>
  listByFilepath(vaultId: string, filepaths: string[]): Promise<Row[]>
  listByQuery(vaultId: string, query: DatabaseQuery): Promise<Row[]>
  listPaginated(
    vaultId: string,
    cursor?: string | null,
    pageSize?: number,
    filter?: (record: Row) => boolean,
  ): AsyncGenerator<Row[]>

  /** Answers the stored record with the given fields over it. */
  save(vaultId: string, record: Fields<Row>, options?: SaveOptions): Promise<Row>
  saveBulk(vaultId: string, records: Fields<Row>[], options?: SaveOptions): Promise<Row[]>
  modify(vaultId: string, changes: Partial<Row>, where?: Partial<Row>, options?: SaveOptions): Promise<void>
  delete(vaultId: string, record: Fields<Row>, options?: SaveOptions): Promise<Fields<Row>>
  deleteBulk(vaultId: string, records: Fields<Row>[], options?: SaveOptions): Promise<void>
  deleteByQuery(vaultId: string, query: DatabaseQuery, options?: SaveOptions): Promise<void>

  encryptAllContent(vaultId: string, progress: ProgressReporter): Promise<void>
  decryptAllContent(vaultId: string): Promise<void>
  encryptChanges(vaultId: string, changes: ChangeRecord<Row>[]): Promise<ChangeRecord<Row>[]>
  decryptChanges(vaultId: string, changes: ChangeRecord<Row>[]): Promise<ChangeRecord<Row>[]>

  syncAllToDevice(vault: Vault, options?: { extension?: string }, progress?: ProgressReporter): Promise<void>
  removeFilepaths(vaultId: string): Promise<void>

  /** Turns a file of the vault folder into the record it stands for. */
  deserializeWriterEntity(file: ReadFile): Fields<Row>
  /** Turns a record into the file it stands for; null when it has none. */
  createDeviceWriteMeta(record: Row): FileEntity | null
}
