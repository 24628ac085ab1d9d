import type { ChangeRecord, DatabaseQuery, SaveOptions, Vault } from '@/shared/records'
import { KeyedQueue } from '../KeyedQueue'
import { ChangeFeed } from './feed/ChangeFeed'
import { SearchBatch } from './feed/SearchBatch'
import { indexEntity, indexEntityConversion, indexEntityInVector, initialIndex } from './feed/indexes'
import { syncAllToDevice, type SyncedCount } from './files/syncAllToDevice'
import { processDeletionQuery } from './query'
import { RecordFiles, type Fields } from './RecordFiles'
import { deleteRecords, deleteWhere, modifyRecords } from './records/deleteRecords'
import { definedFields } from './records/Draft'
import { resealRecords } from './records/resealRecords'
import { rewriteRecords, type RewriteOptions } from './records/rewriteRecords'
import { saveRecords, takeIdsOfPaths } from './records/saveRecords'
import { openChanges, sealChanges } from './sealChanges'
import { bulkDeletionSource, completeSettings, deletionSource, saveSource, type SaveSettings } from './settings'

export type { Fields, ReadFile } from './RecordFiles'

export interface ProgressReporter {
  increaseTotal(count: number): void
  progress(count: number): void
}

/**
 * The repository of one table, for every vault. A table's own repository sets the fields and overrides the hooks;
 * the tables of the configuration database are asked with an empty vault id.
 */
export abstract class BaseIndexedDB<Row extends { id: string }> extends RecordFiles<Row> {
  private readonly recordQueue = new KeyedQueue()
  private readonly feed = new ChangeFeed<Row>(this)
  readonly searchBatch = new SearchBatch(this.context)

  /** When a vault is opened: follows its changes and fills the indexes. */
  async initialize(vaultId: string): Promise<void> {
    this.registerLocalSync(vaultId)
    await this.initialIndex(vaultId)
  }

  /**
   * Answers the stored record with the given fields over it. A field that is undefined stays as it is stored. The status
   * is neither taken nor answered unless it is asked for.
   */
  async save(vaultId: string, record: Fields<Row>, options?: SaveOptions): Promise<Row> {
    const settings = completeSettings(options)
    const fields = definedFields(record)
    if (!settings.keepStatus) delete fields.status
    if (fields[this.contentKey]) delete fields.mdContent

    const [saved] = (await saveRecords(this, vaultId, [fields], settings)) as [Row & { status?: unknown }]
    if (!settings.keepStatus) delete saved.status
    if (settings.postprocess) this.startPostprocessing(vaultId, [saved], { ...settings, writeToDevice: false })
    return saved
  }

  /** Answers the whole records in the order given. A file that is read again under a new id keeps its record. */
  async saveBulk(vaultId: string, records: Fields<Row>[], options?: SaveOptions): Promise<Row[]> {
    if (records.length === 0) return []
    const settings = completeSettings(options)
    const fields = await takeIdsOfPaths(this, vaultId, records)
    const saved = await saveRecords(this, vaultId, fields, { ...settings, updatedAt: false })
    if (settings.postprocess) this.startPostprocessing(vaultId, saved, settings)
    return saved
  }

  /** Makes paths and markdown anew from what is stored now, and writes the files. */
  async rewrite(vaultId: string, ids: string[], options: RewriteOptions = {}): Promise<void> {
    const rewritten = await rewriteRecords(this, vaultId, ids, options)
    const settings = completeSettings({ clientId: options.clientId, writeToDevice: false })
    if (rewritten.length > 0) this.startPostprocessing(vaultId, rewritten, settings)
  }

  /** Sets fields as they are given in every record with the values of `where`, or in all. No file is touched. */
  modify(vaultId: string, changes: Partial<Row>, where?: Partial<Row>, options?: SaveOptions): Promise<void> {
    return modifyRecords(this, vaultId, changes, where, saveSource(completeSettings(options), this.clientId))
  }

  async delete(vaultId: string, record: Fields<Row>, options?: SaveOptions): Promise<Fields<Row>> {
    const settings = completeSettings(options)
    await deleteRecords(this, vaultId, [record.id], settings, deletionSource(settings, this.clientId))
    return record
  }

  async deleteBulk(vaultId: string, records: { id: string }[], options: SaveOptions = {}): Promise<void> {
    const ids = records.map(({ id }) => id)
    await deleteRecords(this, vaultId, ids, options, bulkDeletionSource(options, this.clientId))
  }

  /** No file is touched. */
  async deleteByQuery(vaultId: string, query: DatabaseQuery, options: SaveOptions = {}): Promise<void> {
    await deleteWhere(this, vaultId, processDeletionQuery(query), bulkDeletionSource(options, this.clientId))
  }

  /** Work on a record, from its reading to its commit, waits for the work before it. */
  inTurn<Result>(vaultId: string, ids: string[], work: () => Promise<Result>): Promise<Result> {
    const keys = ids.map(id => `${vaultId}/${id}`)
    return this.inPlace(vaultId, () => this.recordQueue.run(keys, work))
  }

  /** Follows a committed save. Nobody waits for it. */
  postprocessEntity(_vaultId: string, _records: Row[], _options: SaveSettings): void | Promise<void> {}

  /** Writes every record to the vault folder. Answers how many were written, and how many not. */
  syncAllToDevice(vault: Vault, progress?: ProgressReporter): Promise<SyncedCount> {
    return syncAllToDevice(this, vault, progress)
  }

  /** The vault is detached from its folder. The files stay. */
  async removeFilepaths(vaultId: string): Promise<void> {
    if (this.shouldStoreLocally) await this.modify(vaultId, { filepath: null } as unknown as Partial<Row>)
  }

  // What follows a committed change

  registerLocalSync(vaultId: string): void {
    this.feed.follow(vaultId)
  }

  initialIndex(vaultId: string): Promise<void> {
    return initialIndex(this, vaultId)
  }

  /** Of the records found when a vault is opened, those that are searched. */
  initialIndexFilter(records: Row[]): Row[] {
    return records
  }

  /** Each page of records when a vault is opened. */
  initialPostprocess(_vaultId: string, _records: Row[]): void {}

  /** Whether the changed record is searched. */
  indexChange(_change: ChangeRecord<Row>): boolean {
    return true
  }

  indexEntity(vaultId: string, change: ChangeRecord<Row>): void {
    indexEntity(this, vaultId, change)
  }

  indexEntityInVector(vaultId: string, change: ChangeRecord<Row>): Promise<void> {
    return indexEntityInVector(this, vaultId, change)
  }

  indexEntityConversion(vaultId: string, change: ChangeRecord<Row>): void {
    indexEntityConversion(this, vaultId, change)
  }

  /** A change made here, or read from the vault folder. */
  subprocessLocalChanges(_vaultId: string, _change: ChangeRecord<Row>): void | Promise<void> {}

  subprocessRemoteChanges(_vaultId: string, _change: ChangeRecord<Row>): void | Promise<void> {}

  isRemoteChange(vaultId: string, change: ChangeRecord<Row>): Promise<boolean> {
    return this.feed.isRemoteChange(vaultId, change)
  }

  /** Brings the vault folder up to date with a change that came from the cloud. */
  async syncToDevice(vault: Vault, change: ChangeRecord<Row>): Promise<void> {
    if (!this.shouldStoreLocally || !this.isDesktop || !(await this.isRemoteChange(vault.id, change))) return
    if (change.obj) {
      // Under an id of its own, so that the window gets the path, and no other device takes it for news.
      const clientId = crypto.randomUUID()
      await this.rewrite(vault.id, [change.key], { clientId, onDisk: change.oldObj ?? null })
    } else if (change.oldObj) await this.removeFile(vault.id, change.oldObj)
  }

  /** The window made its own changes and has them already, except for paths that were chosen here. */
  syncToStore(_vaultId: string, change: ChangeRecord<Row>): void {
    const [field, ...others] = Object.keys(change.mods ?? {}).filter(name => name !== 'mdContent')
    const isOnlyMoved = field === 'filepath' && others.length === 0
    if (change.source !== this.clientId || isOnlyMoved) this.feed.syncToStore(change)
  }

  // Sealing

  /** Stores every record again, sealed where the vault is sealed now. */
  async encryptAllContent(vaultId: string, progress?: ProgressReporter): Promise<void> {
    progress?.increaseTotal(await this.table(vaultId).count())
    for await (const page of this.listPaginated(vaultId)) {
      const ids = page.map(({ id }) => id)
      if (ids.length > 0) await resealRecords(this, vaultId, ids)
      progress?.progress(ids.length)
    }
  }

  decryptAllContent(vaultId: string): Promise<void> {
    return this.encryptAllContent(vaultId)
  }

  encryptChanges(vaultId: string, changes: ChangeRecord<Row>[]): Promise<ChangeRecord<Row>[]> {
    return sealChanges(this.encryption, vaultId, changes)
  }

  decryptChanges(vaultId: string, changes: ChangeRecord<Row>[]): Promise<ChangeRecord<Row>[]> {
    return openChanges(this.encryption, vaultId, changes)
  }

  private startPostprocessing(vaultId: string, records: Row[], settings: SaveSettings): void {
    Promise.resolve()
      .then(() => this.postprocessEntity(vaultId, records, settings))
      .catch((error: unknown) => console.error(`What follows a save in ${this.tableName} failed`, error))
  }
}
