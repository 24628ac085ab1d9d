import type { AssistantIndex, EntityType, SearchIndex } from '@/shared/constants'
import { DatagramType } from '@/shared/encryption/DatagramType'
import type { ChangeRecord, DatabaseQuery, SaveOptions, Vault } from '@/shared/records'
import { askTogether, atMost } from '@/shared/timing'
import {
  pathCandidates,
  ReservedPaths,
  type EntityKind,
  type FileMetadata,
  type FileOutcome,
  type ForeignText,
  type VaultFileWrite,
  type VaultLocation,
} from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import type { VaultPaths } from './files/VaultPaths'
import type { RecordWriter } from '../device/DeviceEntityWriter'
import { PassThroughParser, type RecordParser } from '../device/parsers'
import type { Database } from '../layer/Database'
import { headsOf } from '../layer/schema'
import type { TableReader } from '../layer/Table'
import type { WriteTransaction } from '../layer/Transaction'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import type { FieldEncryption } from '../sealing/FieldEncryption'
import { ChangeFeed } from './feed/ChangeFeed'
import { RecordIndexes } from './feed/RecordIndexes'
import { fileNumberOf, idsOf, pathOf, type CommonFields, type Fields } from './Fields'
import { FileWrites } from './files/FileWrites'
import { getAvailableFilepath } from './files/getAvailableFilepath'
import { syncAllToDevice, type SyncedCount } from './files/syncAllToDevice'
import { openChanges } from './openChanges'
import { processDeletionQuery, processQuery } from './query'
import { sealedTextOf } from './records/Draft'
import { readPage } from './records/readPage'
import { RecordWrites, type RewriteOptions } from './records/RecordWrites'
import {
  bulkDeletionSource,
  completeSettings,
  deletionSource,
  FROM_CLOUD,
  saveSource,
  type SaveSettings,
} from './settings'

export type { Fields }

const textFields = ['content', 'mdContent', 'updatedAt']

/** Milliseconds. Where a drive does not answer, names count as free. What lies there is kept beside the new file. */
const LONGEST_LOOK = 3000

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

export interface ProgressReporter {
  increaseTotal(count: number): void
  progress(count: number): void
}

/** Reports the course of an import to whoever listens. */
export interface ProgressEmitter extends ProgressReporter {
  on(event: 'progress' | 'complete', listener: (report: { vaultId: string }) => void): void
}

/**
 * Reads and writes the records of one table, in every vault. Each table has a subclass that sets the fields below and
 * overrides the hooks. Tables of the configuration database are asked with an empty vault id.
 *
 * The work is done by four parts: `writes` stores records, `files` keeps their files up to date, `feed` tells the
 * window of changes, and `indexes` tells the search.
 */
export abstract class BaseIndexedDB<Row extends { id: string }> {
  abstract readonly tableName: string
  /** The records live as files in the vault folder: their bodies are kept as markdown too. */
  shouldStoreLocally = false
  /**
   * Fields that every new record has. A save without them changes a record that was deleted meanwhile, and is dropped.
   */
  readonly essentialFields: readonly string[] = []
  /** In a cloud vault a file that was written a moment ago waits for a pause (`WritePace`). */
  pacesFiles = false
  /** The store module that is told of the changes. */
  entity = 'base'
  /** The field that holds the record's body; empty for records without one. */
  contentKey = 'description'
  pageSize = 1000
  /** More changes than this go to the store at once. */
  batchSize = 200
  /** Only records whose ids begin like this, up to the first "/", are searched. Empty for all. */
  searchableEntities: string[] = []
  searchIndex?: SearchIndex
  vectorIndex?: AssistantIndex
  parserIndex?: EntityType
  writer?: RecordWriter<Row>
  parser: RecordParser = new PassThroughParser()
  encryption: FieldEncryption
  /** Of the records' files, with its dot; folders have none. */
  readonly fileExtension: string = '.md'
  /** What is found at the path of a record is that record. Not so with pages: a path never tells whose words a text has. */
  readonly isKnownByPath: boolean = true
  /** Tables that change together with this one. */
  readonly followingTables: readonly string[] = []
  /**
   * While a folder is being moved, no page in it may be saved or written: its file would be made at the old path, or at
   * the new one before the folder is there. So folders are written "alone", and pages and images "beside" each other.
   */
  readonly placing: 'alone' | 'beside' | null = null

  readonly writes: RecordWrites<Row> = new RecordWrites<Row>(this)
  readonly files: FileWrites<Row> = new FileWrites<Row>(this)
  readonly feed: ChangeFeed<Row> = new ChangeFeed<Row>(this)
  readonly indexes: RecordIndexes<Row>

  protected readonly fileExists = askTogether((paths: string[]) => this.filesExist(paths))

  readonly clientId: string
  readonly isDesktop: boolean

  constructor(readonly context: WorkerContext) {
    this.clientId = context.$config.clientId
    this.isDesktop = context.$config.platform === 'desktop'
    this.encryption = createFieldEncryption(context, DatagramType.NONE)
    this.indexes = new RecordIndexes<Row>(this)
  }

  /** When a vault is opened: follows its changes and fills the indexes. */
  async initialize(vaultId: string): Promise<void> {
    this.registerLocalSync(vaultId)
    await this.initialIndex(vaultId)
  }

  // Where the records are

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

  // Reading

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
    if (cursor !== undefined) return this.open(vaultId, await readPage(this.table(vaultId), cursor, limit, filter))
    return this.open(vaultId, (await this.table(vaultId).list()).filter(filter))
  }

  /** The records without their texts, which list a large vault at once. With a cursor as in `list`. */
  async listHeads(vaultId: string, cursor?: string | null, limit?: number): Promise<{ id: string }[]> {
    const database = this.database(vaultId)
    if (!database.schema.tables[this.tableName]?.headOf) return []
    return database.table<{ id: string }>(headsOf(this.tableName)).list({ after: cursor, limit })
  }

  async listByIds(vaultId: string, ids: string[]): Promise<Row[]> {
    return this.open(vaultId, await this.table(vaultId).getExisting([...new Set(ids)]))
  }

  async listByFilepath(vaultId: string, filepaths: string[]): Promise<Row[]> {
    const paths = new Set(filepaths)
    if (this.database(vaultId).hasIndex(this.tableName, 'filepath')) {
      return this.open(vaultId, await this.table(vaultId).listByIndex('filepath', [...paths]))
    }
    return this.list(vaultId, undefined, record => paths.has(pathOf(record) ?? ''))
  }

  /** Where the query asks for an indexed field to equal a text, not every record is read. */
  async listByQuery(vaultId: string, query: DatabaseQuery): Promise<Row[]> {
    const matches = processQuery(query)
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
      page = await this.open(vaultId, await readPage(this.table(vaultId), cursor, pageSize, filter))
      cursor = page.at(-1)?.id ?? null
      yield page
    } while (page.length > 0)
  }

  // Writing

  /**
   * Answers the stored record with the given fields over it. A field that is undefined stays as it is stored. The
   * status is neither taken nor answered unless it is asked for.
   */
  async save(vaultId: string, record: Fields<Row>, options?: SaveOptions): Promise<Row> {
    const settings = completeSettings(options)
    const saved = await this.writes.save(vaultId, record, settings)
    if (settings.postprocess) this.startPostprocessing(vaultId, [saved], { ...settings, writeToDevice: false })
    return saved
  }

  /** Answers the whole records in the order given, and only the id for a change that did not apply. */
  async saveBulk(vaultId: string, records: Fields<Row>[], options?: SaveOptions): Promise<Row[]> {
    if (records.length === 0) return []
    const settings = completeSettings(options)
    const saved = await this.writes.saveMany(vaultId, records, settings)
    if (settings.postprocess) this.startPostprocessing(vaultId, saved, settings)
    return saved
  }

  /** Writes the files of these records again, with new paths and markdown. */
  async rewrite(vaultId: string, ids: string[], options: RewriteOptions = {}): Promise<void> {
    const rewritten = await this.writes.rewrite(vaultId, ids, options)
    const settings = completeSettings({ clientId: options.clientId, writeToDevice: false })
    if (rewritten.length > 0) this.startPostprocessing(vaultId, rewritten, settings)
  }

  /** Sets fields as they are given in every record with the values of `where`, or in all. No file is touched. */
  modify(
    vaultId: string,
    changes: Partial<Row> | Partial<CommonFields>,
    where?: Partial<Row>,
    options?: SaveOptions,
  ): Promise<void> {
    return this.writes.modify(vaultId, changes, where, saveSource(completeSettings(options), this.clientId))
  }

  async delete(vaultId: string, record: Fields<Row>, options?: SaveOptions): Promise<Fields<Row>> {
    const settings = completeSettings(options)
    await this.writes.delete(vaultId, [record.id], settings, deletionSource(settings, this.clientId))
    return record
  }

  async deleteBulk(vaultId: string, records: { id: string }[], options: SaveOptions = {}): Promise<void> {
    const ids = idsOf(records)
    await this.writes.delete(vaultId, ids, options, bulkDeletionSource(options, this.clientId))
  }

  /** No file is touched. */
  async deleteByQuery(vaultId: string, query: DatabaseQuery, options: SaveOptions = {}): Promise<void> {
    await this.writes.deleteWhere(vaultId, processDeletionQuery(query), bulkDeletionSource(options, this.clientId))
  }

  /** Adapts a change to the record as it is stored by now. Null drops the change, for example of a deleted record. */
  settleChange(change: Fields<Row>, stored: Row | null): Fields<Row> | null {
    return stored || this.essentialFields.every(field => field in change) ? change : null
  }

  /** The fields that a save sets. A repository may merge a field that is itself an object with the stored one. */
  mergeFields(change: Fields<Row>, _stored: Row | null): Fields<Row> {
    return change
  }

  /** Right before a change is stored, with the whole record as it was and as it will be. */
  prepareSave(_vaultId: string, _before: Row | null, _after: Row, _settings: SaveSettings): Promise<void> {
    return Promise.resolve()
  }

  /** Within the transaction that saves a change: brings the following tables in line with it. */
  followSave(_transaction: WriteTransaction, _before: Row | null, _after: Row): Promise<void> {
    return Promise.resolve()
  }

  /** Follows a committed save. Nobody waits for it. */
  postprocessEntity(_vaultId: string, _records: Row[], _options: SaveSettings): void | Promise<void> {}

  // The vault folder

  /** Whether a write of records shows in the vault folder at all. */
  shouldWrite(vaultId: string, { writeToDevice }: SaveOptions): boolean {
    return Boolean(writeToDevice && this.isDesktop && this.writer && this.vault(vaultId)?.filepath)
  }

  /** Whether these fields show in the record's file. */
  shouldUpdateOnDevice(_record: Fields<Row>): boolean {
    return true
  }

  /** Whether the record gets a path, or a new one, with this save. */
  shouldCreateFilepath(
    vaultId: string,
    _record: Fields<Row>,
    _stored: Row | null,
    options: SaveSettings,
  ): boolean | Promise<boolean> {
    return this.shouldWrite(vaultId, options)
  }

  /** A path without number and extension. Null where other devices do not have to know the number of a file. */
  makePathBase(_record: Fields<Row>, _parentPath: string | null, _location: VaultLocation): string | null {
    return null
  }

  /** The number that other devices are to give to the file of a record that has none here. */
  numberWithoutFile(_vaultId: string, _record: Row): Promise<number | null> | null {
    return null
  }

  /** The path without its extension, or the record's own path when it stays; null for a record without a file. */
  createFilepathBase(
    _stored: Row | null,
    _record: Fields<Row>,
    _writeToDevice: boolean,
    _vault: Vault,
  ): string | null | Promise<string | null> {
    return null
  }

  /** The record's path in the vault folder: the one it has, or a free one named after it. */
  async createFilePath(
    stored: Row | null,
    record: Fields<Row>,
    { writeToDevice, clientId }: SaveSettings,
    vault: Vault,
  ): Promise<string | null> {
    const current = pathOf(record) ?? pathOf(stored)
    const base = await this.createFilepathBase(stored, record, writeToDevice, vault)
    if (!base || base === current) return current
    const taken = this.paths(vault.id) ?? new ReservedPaths()
    const own = this.files.ownPaths(vault.id, record.id, current)
    // A vault that gets a folder has the same names in it as on other devices.
    const isKnown = clientId === FROM_CLOUD || (stored && !current)
    const wanted = isKnown ? fileNumberOf({ ...stored, ...record }) : null
    // Nothing may come between this and the choice: another record of the same batch would get the same path.
    const isItsFile = (path: string) => this.isFileOf({ ...stored, ...record }, path, vault)
    // One that only still lies there is left to the record whose file it can be, with what others have written in it.
    const isLeft = (path: string) => this.paths(vault.id)?.isOwned(path) === false && isItsFile(path)
    const present = { has: (path: string) => taken.has(path) && !isLeft(path) }
    const path = this.findUnowned(base, this.fileExtension, present, wanted)
    if (clientId === FROM_CLOUD || isItsFile(path)) own.push(path)
    return this.getAvailableFilepath(base, own, taken, this.fileExtension, wanted)
  }

  /** Whether a file that lies there before the record gets its path can only be that of the record. */
  isFileOf(_record: Fields<Row>, _path: string, _vault: Vault): boolean {
    return false
  }

  /**
   * The first path of this name that no record has. The file of a record can be here before the record itself, with a folder
   * that was copied or pulled. It needs no second file beside that.
   */
  findUnowned(base: string, extension: string, taken: Pick<ReservedPaths, 'has'>, wanted?: number | null): string {
    const candidates = pathCandidates(base, extension, this.context.$config.sep, wanted)
    for (;;) {
      const path = candidates.next().value
      if (!taken.has(path)) return path
    }
  }

  /** The first free path for the base. */
  getAvailableFilepath(
    base: string,
    own: readonly string[] = [],
    taken = new ReservedPaths(),
    extension = '.md',
    wanted?: number | null,
  ): Promise<string> {
    const { fileExists, context } = this
    return getAvailableFilepath({ ...context.$config, fileExists }, base, own, taken, extension, wanted)
  }

  private async filesExist(paths: string[]): Promise<boolean[]> {
    return (await atMost(LONGEST_LOOK, this.askDisk(paths))) ?? paths.map(() => false)
  }

  private async askDisk(paths: string[]): Promise<boolean[]> {
    const [only] = paths
    return paths.length === 1 && only
      ? [(await this.context.invoke('deviceService', 'entity:exists', { filepath: only })).payload]
      : (await this.context.invoke('deviceService', 'entity:existsBatch', paths)).payload
  }

  /** Hands the whole record to the host; `onDisk` is the record as its file has it. */
  async writeToDevice(record: Row, onDisk: Row | null): Promise<FileOutcome | null> {
    if (!this.writer) return null
    return onDisk ? this.writer.update(record, onDisk) : this.writer.create(record)
  }

  /** Another program has written this in the file of a record, which was as in `onDisk` before. Only pages are read back. */
  takeIn(_vaultId: string, _id: string, _written: ForeignText, _onDisk: Partial<CommonFields> | null): Promise<void> {
    return Promise.resolve()
  }

  /** Called before records are deleted that another device has deleted. */
  prepareRemoteDeletion(_vaultId: string, _ids: string[]): Promise<void> {
    return Promise.resolve()
  }

  /** Called right before that deletion: false when something has changed since it was prepared. */
  mayGo(_vaultId: string, _ids: string[]): Promise<boolean> {
    return Promise.resolve(true)
  }

  /** Of these deleted records the ones whose files are deleted as well. */
  listRemovable(_vaultId: string, deleted: Row[]): Promise<Row[]> {
    return Promise.resolve(deleted)
  }

  /** Within the transaction that deletes records whose files go with them. */
  followRemoval(_transaction: WriteTransaction, _vaultId: string, _removed: Row[]): Promise<void> {
    return Promise.resolve()
  }

  /** The record as a page file. Repositories add what their files hold in the front matter. */
  createDeviceWriteMeta(record: Row): VaultFileWrite {
    const fields: CommonFields & Pick<FileMetadata, 'yamlHeader' | 'sequence'> = record
    const { id, vaultId, filepath, mdContent: content, yamlHeader, sequence, createdAt, updatedAt } = fields
    const metadata = { id, yamlHeader, sequence, createdAt, updatedAt }
    return { id, vaultId: vaultId ?? '', filepath, content, metadata, kind: this.entity as EntityKind }
  }

  /** Writes every record to the vault folder. Answers how many were written, and how many not. */
  syncAllToDevice(vault: Vault, progress?: ProgressReporter): Promise<SyncedCount> {
    return syncAllToDevice(this, vault, progress)
  }

  /** The vault is detached from its folder. The files stay. */
  async removeFilepaths(vaultId: string): Promise<void> {
    if (this.shouldStoreLocally) await this.modify(vaultId, { filepath: null })
  }

  // What follows a committed change

  registerLocalSync(vaultId: string): void {
    this.feed.follow(vaultId)
  }

  initialIndex(vaultId: string): Promise<void> {
    return this.indexes.fill(vaultId)
  }

  /** Of the records found when a vault is opened, those that are searched. */
  initialIndexFilter(records: Row[]): Row[] {
    return records
  }

  /** Each page of records when a vault is opened. */
  initialPostprocess(_vaultId: string, _records: Row[]): void {}

  /** A change made here, or read from the vault folder. */
  subprocessLocalChanges(_vaultId: string, _change: ChangeRecord<Row>): void | Promise<void> {}

  subprocessRemoteChanges(_vaultId: string, _change: ChangeRecord<Row>): void | Promise<void> {}

  /** The window made its own changes and has them already, except for paths: those are chosen here. */
  syncToStore(_vaultId: string, change: ChangeRecord<Row>): void {
    // The window may be in the middle of typing this text, and joins both.
    const isOnlyText = change.mods && Object.keys(change.mods).every(name => textFields.includes(name))
    const overtakesNews = !isOnlyText && this.feed.isNewsToStore(change.key)
    if (change.source !== this.clientId || overtakesNews) this.feed.syncToStore(change)
    else if (change.mods && 'filepath' in change.mods) this.feed.syncPathToStore(change)
  }

  // Sealing

  /** Encrypts what this device keeps for itself alone, right before it is stored. `open` decrypts it as well. */
  sealForDevice<Stored extends Fields<Row>>(records: Stored[]): Promise<Stored[]> {
    return Promise.resolve(records)
  }

  /** Stored records as they may leave the device: what is encrypted with the account's keys stays encrypted. */
  openForCloud(records: Row[]): Promise<Row[]> {
    return Promise.resolve(records)
  }

  /** Stores the records again that are not in the form that their vault has now: sealed, or open. */
  async encryptAllContent(vaultId: string, progress?: ProgressReporter): Promise<void> {
    const isSealed = await this.encryption.shouldEncrypt(vaultId)
    progress?.increaseTotal(await this.table(vaultId).count())
    for (let page: Row[] | undefined; !page || page.length > 0;) {
      page = await this.table(vaultId).list({ after: page?.at(-1)?.id, limit: this.pageSize })
      const ids = idsOf(page.filter(row => Boolean(sealedTextOf(row)) !== isSealed))
      if (ids.length > 0) await this.writes.reseal(vaultId, ids)
      progress?.progress(page.length)
    }
  }

  decryptChanges(vaultId: string, changes: ChangeRecord<Row>[]): Promise<ChangeRecord<Row>[]> {
    return openChanges(this.encryption, vaultId, changes)
  }

  private startPostprocessing(vaultId: string, saved: Row[], settings: SaveSettings): void {
    // Of a change that was dropped only the id is answered.
    const records = saved.filter(record => Object.keys(record).length > 1)
    if (records.length === 0) return
    Promise.resolve()
      .then(() => this.postprocessEntity(vaultId, records, settings))
      .catch((error: unknown) => console.error(`What follows a save in ${this.tableName} failed`, error))
  }
}
