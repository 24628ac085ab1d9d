import { pick } from 'lodash-es'
import type { ChangeRecord, StoredDocument } from '@/shared/records'
import { isNameFor, type FolderEntry } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import type { Database } from '../layer/Database'
import { reportUnlessClosed } from '../layer/errors'
import type { WritableTable } from '../layer/Table'
import type { WriteTransaction } from '../layer/Transaction'
import { FOLDER_STATE } from './vaultSchema'

/** What no file says of its page, nor a directory of its folder. */
const UNFILED = ['order', 'viewOrder', 'clip', 'createdAt'] as const

/** A record that has gone with its file. */
interface Former extends Partial<Pick<StoredDocument, (typeof UNFILED)[number]>> {
  /** Of the row: the path behind `KEY`. */
  id: string
  recordId: string
  table: string
  filepath: string
  title?: string
  /** When its file was written last. Only of those that others have taken away. */
  updatedAt?: string
  /** The row of a sealed page, until its title has been opened. */
  sealed?: Row
  since: number
}

type Row = Pick<Former, 'id' | 'title' | 'clip'>

const KEY = 'former '
/** Milliseconds. Somebody may look at an old branch of a repository after months. */
const REMEMBERED = 366 * 24 * 3600_000

/** Milliseconds. The watcher reports a removal after two seconds, and a large import may delay that. */
const LATELY = 20_000

/** Files of this name have nothing in common but that nobody has named them yet. */
const UNTITLED = /[\\/]Untitled( \d+)?\.md$/

/** Of these it is remembered what has gone. */
const TABLES = ['documents', 'projects']

/**
 * Remembers which records lay where. It answers two questions:
 *
 * - Which record had this file until both were deleted (`of`)? For a year, also over a restart: files come back, for example
 *   from the trash or with another branch of a repository. The page then gets its former id, so that links to it and its
 *   versions work again, its title, which can have signs that a file's name cannot have, and what no file says (`restore`).
 * - Have we just moved something away from here (`wasJustLeft`)? For seconds: reports of other programs' changes there came
 *   too late, and mean the old file.
 */
export class PathHistory {
  /** How many records were moved here. */
  moveCount = 0
  /** The paths that our own moves have just left, with the time; the oldest first. */
  private readonly justLeft = new Map<string, number>()
  private readonly byPath = new Map<string, Former>()
  private readonly pathsById = new Map<string, string>()
  private readonly unstored = new Set<string>()
  private loading: Promise<void> | null = null

  constructor(
    private readonly database: Database,
    private readonly openSealed: (rows: Row[]) => Promise<Row[]>,
  ) {
    database.on('changes', changes => {
      for (const change of changes) this.followMove(change)
      // What comes back must not be taken for gone when the notes are read after it.
      this.ready()
        .then(() => this.nameSealed(changes.flatMap(change => this.follow(change) ?? [])))
        .catch(reportUnlessClosed(`What has gone from vault ${database.name} is not known`))
    })
  }

  /** Resolves when what was noted before the last start is known. */
  ready(): Promise<void> {
    this.loading ??= this.load().catch((error: unknown) => {
      this.loading = null
      throw error
    })
    return this.loading
  }

  covers(tables: readonly string[]): boolean {
    return tables.some(table => TABLES.includes(table))
  }

  /**
   * Notes what goes and what comes back in the transaction that changes it. Whoever ends the application a moment later
   * finds the note at the next start.
   */
  async note(transaction: WriteTransaction): Promise<void> {
    const changes = transaction.changes.filter(({ table }) => TABLES.includes(table))
    const back = changes.flatMap(({ key }) => this.pathsById.get(key) ?? [])
    const gone = changes.flatMap(change => formerOf(change) ?? [])
    const table = transaction.table<Former>(FOLDER_STATE)
    if (back.length > 0) await table.deleteMany(back.map(path => KEY + path))
    if (gone.length > 0) await table.putMany(gone)
  }

  /** The record that had this file, with the title that it had, if the file still has the name that was made from it. */
  of(entry: FolderEntry): { id: string; title?: string } | undefined {
    const gone = this.byPath.get(entry.filepath)
    if (!gone) return undefined
    const { recordId: id, title } = gone
    return { id, ...(title && isNameFor(title, entry.name) && { title }) }
  }

  /** What neither file nor directory says of a record that has come back. */
  restore(id: string): Partial<StoredDocument> {
    return pick(this.byPath.get(this.pathsById.get(id) ?? ''), UNFILED)
  }

  /** What has gone from a table. */
  listGone(table: string): { id: string; title?: string; filepath: string }[] {
    return [...this.byPath.values()]
      .filter(gone => gone.table === table)
      .map(({ recordId: id, title, filepath }) => ({ id, title, filepath }))
  }

  /** The pages whose files others have taken away, and since when. */
  listTaken(): Pick<Former, 'filepath' | 'updatedAt' | 'since'>[] {
    return [...this.byPath.values()].filter(({ table, updatedAt }) => table === 'documents' && updatedAt)
  }

  /** The vault's folder has another place, and what has gone from it comes back there. Both paths end with a separator. */
  async moveFolder(from: string, to: string): Promise<void> {
    await this.ready()
    for (const former of [...this.byPath.values()]) {
      if (!former.filepath.startsWith(from)) continue
      const filepath = to + former.filepath.slice(from.length)
      this.drop(former.filepath)
      this.remember({ ...former, id: KEY + filepath, filepath })
    }
    await this.store()
  }

  wasJustLeft(path: string): boolean {
    return Date.now() - (this.justLeft.get(path) ?? 0) < LATELY
  }

  /** What has just left a folder. */
  listJustLeft(folder: string): string[] {
    return [...this.justLeft.keys()].filter(path => path.startsWith(folder) && this.wasJustLeft(path))
  }

  private followMove({ table, source, obj, oldObj }: ChangeRecord): void {
    const path = obj && obj.filepath !== oldObj?.filepath ? oldObj?.filepath : null
    if (typeof path !== 'string' || source === 'device' || !TABLES.includes(table)) return
    for (const [left, time] of this.justLeft) if (Date.now() - time >= LATELY) this.justLeft.delete(left)
    this.moveCount++
    this.justLeft.set(path, Date.now())
  }

  /** Answers what has gone with this change. */
  private follow(change: ChangeRecord): Former | null {
    if (!TABLES.includes(change.table)) return null
    this.forget(change.key)
    const former = formerOf(change)
    if (former) this.remember(former)
    return former
  }

  /** The title of a sealed page has to be opened. It is kept like the path, which says nearly the same. */
  private async nameSealed(formers: readonly Former[]): Promise<void> {
    const rows = formers.flatMap(({ sealed }) => sealed ?? [])
    if (rows.length === 0) return
    for (const { id, title, clip } of await this.openSealed(rows)) {
      const { sealed, ...former } = this.byPath.get(this.pathsById.get(id) ?? '') ?? {}
      if (sealed) this.remember({ ...(former as Former), ...(title && { title }), ...(clip && { clip }) })
    }
  }

  private remember(former: Former): void {
    this.byPath.set(former.filepath, former)
    this.pathsById.set(former.recordId, former.filepath)
    this.storeSoon(former.filepath)
  }

  private forget(id: string): void {
    const path = this.pathsById.get(id)
    if (path === undefined) return
    this.pathsById.delete(id)
    if (this.byPath.get(path)?.recordId === id) this.drop(path)
  }

  private drop(path: string): void {
    this.byPath.delete(path)
    this.storeSoon(path)
  }

  private async load(): Promise<void> {
    const rows = await this.database.table<Former>(FOLDER_STATE).list()
    const formers = rows.filter(({ id }) => id.startsWith(KEY))
    // Earlier versions also noted records that lie elsewhere, and in rows of their own what files had lately.
    const isOld = (row: Former) => row.since < Date.now() - REMEMBERED || 'isAlive' in row
    const outdated = [...formers.filter(isOld), ...rows.filter(({ id }) => id.startsWith('pathHistory '))]
    if (outdated.length > 0) await this.write(table => table.deleteMany(idsOf(outdated)))
    for (const row of formers) {
      if (isOld(row)) continue
      this.byPath.set(row.filepath, row)
      this.pathsById.set(row.recordId, row.filepath)
    }
    await this.nameSealed([...this.byPath.values()]).catch(
      reportUnlessClosed(`Some of what has gone from vault ${this.database.name} has no title`),
    )
  }

  /** All that one commit has changed goes into one transaction. */
  private storeSoon(path: string): void {
    if (this.unstored.size === 0) {
      queueMicrotask(() => {
        this.store().catch(reportUnlessClosed(`What has gone from vault ${this.database.name} was not noted`))
      })
    }
    this.unstored.add(path)
  }

  private async store(): Promise<void> {
    const paths = [...this.unstored]
    this.unstored.clear()
    const present = paths.flatMap(path => this.byPath.get(path) ?? [])
    const back = paths.filter(path => !this.byPath.has(path)).map(path => KEY + path)
    await this.write(async table => {
      if (present.length > 0) await table.putMany(present)
      if (back.length > 0) await table.deleteMany(back)
    })
  }

  private async write(work: (table: WritableTable<Former>) => Promise<unknown>): Promise<void> {
    await this.database.write([FOLDER_STATE], {}, transaction => work(transaction.table(FOLDER_STATE)))
  }
}

function formerOf({ table, key, obj, oldObj, source }: ChangeRecord): Former | null {
  const filepath = obj ? null : oldObj?.filepath
  if (typeof filepath !== 'string') return null
  // A file that others have taken away comes back. Where a page was thrown away, somebody begins a new one.
  if (source !== 'device' && UNTITLED.test(filepath)) return null
  const { title, encryptedData } = oldObj!
  return {
    id: KEY + filepath,
    recordId: key,
    table,
    filepath,
    ...pick(oldObj, UNFILED),
    ...(source === 'device' && pick(oldObj, 'updatedAt')),
    ...(typeof title === 'string' ? { title } : encryptedData ? { sealed: { ...oldObj, id: key } } : {}),
    since: Date.now(),
  }
}
