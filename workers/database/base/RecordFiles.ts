import type { SaveOptions, Vault } from '@/shared/records'
import {
  FileFailureCode,
  lastSegment,
  ReservedPaths,
  type EntityKind,
  type FileFailure,
  type FileOutcome,
  type VaultFileWrite,
} from '@/shared/vaultFolder'
import { reportUnlessClosed } from '../layer/errors'
import type { WriteTransaction } from '../layer/Transaction'
import { createFilePath, getAvailableFilepath } from './files/filePaths'
import { FileWrites } from './files/FileWrites'
import { owedWriteId, type Attempt } from './files/owedWrites'
import { RecordReader } from './RecordReader'
import type { StoredFields } from './records/Draft'
import type { SaveSettings } from './settings'

/** A record whole, or only the fields that change. */
export type Fields<Row> = Partial<Row> & { id: string }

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

/** How the records of a table become files of the vault folder. Tables without files have no `writer`. */
export abstract class RecordFiles<Row extends { id: string }> extends RecordReader<Row> {
  private readonly files = new FileWrites<Row>(this)

  /**
   * While a folder changes its place, nothing that may lie in it is saved or written: it would go to the old place, or
   * to the new one before the folder. Folders work alone, their contents beside each other.
   */
  readonly placing: 'alone' | 'beside' | null = null

  inPlace<Result>(vaultId: string, work: () => Promise<Result>): Promise<Result> {
    const places = this.placing && this.context.$deviceService.vaultDatabases.getVaultDatabase(vaultId)?.places
    return places ? places[this.placing](work) : work()
  }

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

  /** The path without its extension, or the record's own path when it stays; null for a record without a file. */
  createFilepathBase(
    _stored: Row | null,
    _record: Fields<Row>,
    _writeToDevice: boolean,
    _vault: Vault,
  ): string | null | Promise<string | null> {
    return null
  }

  createFilePath(
    stored: Row | null,
    record: Fields<Row>,
    writeToDevice: boolean,
    vault: Vault,
    taken: ReservedPaths = this.paths(vault.id) ?? new ReservedPaths(),
  ): Promise<string | null> {
    return createFilePath(this, stored, record, writeToDevice, vault, taken)
  }

  /** The path of a record, and those that its file has yet to leave. */
  ownPaths(vaultId: string, recordId: string, current: string | null): string[] {
    const held = this.paths(vaultId)?.heldFor(owedWriteId(this.tableName, recordId)) ?? []
    return current ? [current, ...held] : [...held]
  }

  /** The first free path for the base. */
  getAvailableFilepath(
    base: string,
    own: readonly string[] = [],
    taken = new ReservedPaths(),
    extension = '.md',
  ): Promise<string> {
    return getAvailableFilepath(this.context, base, own, taken, extension)
  }

  /** Hands the whole record to the host; `onDisk` is the record as its file has it. */
  async writeToDevice(record: Row, onDisk: Row | null): Promise<FileOutcome | null> {
    if (!this.writer) return null
    return onDisk ? this.writer.update(record, onDisk) : this.writer.create(record)
  }

  /** Of the records' files, with its dot; folders have none. */
  readonly fileExtension: string = '.md'

  /** Tables that change together with this one. */
  readonly followingTables: readonly string[] = []

  /** Within the transaction that saves a change: brings the following tables in line with it. */
  followSave(_transaction: WriteTransaction, _before: Row, _after: Row): Promise<void> {
    return Promise.resolve()
  }

  /** After a commit: nobody waits for the files, and what fails is tried again. */
  startFileWrites(vaultId: string, ids: string[]): void {
    this.files
      .settle(vaultId, ids)
      .catch(reportUnlessClosed(`Files of ${this.tableName} in vault ${vaultId} are still to be written`))
  }

  /** What the host is writing for the record at this moment. */
  currentWrite(vaultId: string, recordId: string): Attempt | undefined {
    return this.files.currentWrite(vaultId, recordId)
  }

  /** Writes the files that are owed. Answers how many are still owed. */
  settleFiles(vaultId: string, ids: string[]): Promise<number> {
    return this.files.settle(vaultId, ids)
  }

  /** Makes up for every file write that was interrupted or refused. Answers how many are still owed. */
  settleAllFiles(vaultId: string): Promise<number> {
    return this.files.settleAll(vaultId)
  }

  /** Files of the vault can be written: those that are owed need not wait for long. */
  hastenFiles(vaultId: string): void {
    this.files.hasten(vaultId)
  }

  /** The records whose files are not as the records are. A missing file of theirs says nothing about them. */
  listOwedFiles(vaultId: string): Promise<Set<string>> {
    return this.files.listOwed(vaultId)
  }

  /** Of these records the ones whose text could not be written. Their files must not replace it. */
  listUnwritten(vaultId: string, records: readonly Row[]): Promise<Set<string>> {
    return this.files.listUnwritten(vaultId, records)
  }

  /** The record's file is to go with the record, which someone else has deleted. */
  removeFile(vaultId: string, record: Row): Promise<number> {
    return this.files.remove(vaultId, record)
  }

  /**
   * One markdown text a record; those that have one keep it. A page whose text the importer has yet to read has none:
   * its file must keep what it holds.
   */
  async convertContentForWriting(vaultId: string, records: Row[]): Promise<(string | undefined)[]> {
    const fields = records as unknown as StoredFields[]
    const open = fields.filter(record => record.mdContent === undefined && record[this.contentKey])
    const inputs = open.map(record => ({ ...record, vaultId, content: record[this.contentKey] as string }))
    const texts = inputs.length > 0 ? await this.parser.parseBatch(vaultId, inputs) : []
    const converted = new Map(open.map((record, index) => [record, texts[index]]))
    return fields.map(record => record.mdContent ?? converted.get(record))
  }

  /** The record as a page file. Repositories add what their files hold in the front matter. */
  createDeviceWriteMeta(record: Row): VaultFileWrite {
    const { id, vaultId = '', filepath, mdContent, yamlHeader, createdAt, updatedAt, sequence } = record as StoredFields
    return {
      id,
      vaultId,
      filepath,
      content: mdContent,
      metadata: {
        id,
        yamlHeader: yamlHeader as Record<string, unknown> | null | undefined,
        sequence: sequence as number | undefined,
        createdAt,
        updatedAt,
      },
      kind: this.entity as EntityKind,
    }
  }

  /** Turns a file of the vault folder into the record for which it stands. */
  deserializeWriterEntity(file: ReadFile): Fields<Row> {
    const { id, content, mdContent, filepath } = file
    return { id, [this.contentKey]: content, mdContent, filepath } as unknown as Fields<Row>
  }

  reportKeptCopy(path: string): void {
    const name = lastSegment(path, this.context.$config.sep)
    const message = `Another program changed a file at the same time. Its version is kept as "${name}".`
    this.context.emit('toast', 'message', { message })
  }

  /** Once for a run of failures; the writes are repeated until they succeed. */
  reportUnwritten(vaultId: string, { code, message }: FileFailure): void {
    console.warn(`Files of ${this.tableName} in vault ${vaultId} could not be written: ${message}`)
    const reason = code === FileFailureCode.NO_SPACE ? 'The disk is full.' : 'The vault folder could not be written.'
    const text = `${reason} Your changes are kept here and written as soon as possible.`
    if (code !== FileFailureCode.UNAVAILABLE) this.context.emit('toast', 'message', { message: text })
  }
}
