import type { ChangeRecord } from '@/shared/records'
import type { FolderEntry } from '@/shared/vaultFolder'
import type { Database } from '../layer/Database'
import { reportUnlessClosed } from '../layer/errors'
import { FOLDER_STATE } from './vaultSchema'

/** Milliseconds. */
const REMEMBERED = 3600_000
/** Milliseconds. By then the other program has seen on both devices what has moved. */
const PATIENCE = 11_000
/** Milliseconds. What comes back once more then waits again. */
const FORGOTTEN_AFTER = 60_000
/** Milliseconds. A large folder takes its time on a slow line. */
const LONGEST_COPYING = 300_000
/** Milliseconds. */
const NOTED_AFTER = 300

interface Holder {
  /** Null for what several records have had. */
  id: string | null
  since: number
}

interface Row {
  id: typeof KEY
  places: Map<string, Holder>
  times: Map<number, Holder>
}

const KEY = 'formerPlaces'

/**
 * Where the files of records lay in the last hour, and which times they had. Another program may mirror the folder of this
 * device and that of another one. It then brings back a file that has just been moved here, or brings one from where it lay
 * on the other device for a moment. Such a file is no new page.
 */
export class FormerPlaces {
  private places = new Map<string, Holder>()
  private times = new Map<number, Holder>()
  private readonly waiting = new Map<string, { entry: FolderEntry; since: number }>()
  private loading: Promise<void> | null = null
  private noting: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly database: Database,
    private readonly tables: readonly string[],
    /** Only a cloud vault can have its folder on two devices. */
    private readonly isWanted: () => boolean,
  ) {
    database.on('changes', changes => changes.forEach(change => this.follow(change)))
  }

  /** Resolves when what was noted before the last start is known. */
  ready(): Promise<void> {
    this.loading ??= this.load().catch((error: unknown) => {
      this.loading = null
      throw error
    })
    return this.loading
  }

  /** The record whose file lay there until lately. With a time, the one whose file another program can have copied then. */
  holderOf(path: string, copiedAt = 0): string | undefined {
    const { id = null, since = 0 } = this.places.get(path) ?? {}
    return id !== null && copiedAt < since + LONGEST_COPYING ? id : undefined
  }

  /** The record that had this time of change lately. A file that was made from that of a record began with its time. */
  holderAt(updatedAt: number): string | undefined {
    return this.times.get(updatedAt)?.id ?? undefined
  }

  /** Whether a record had this time of change lately. */
  knows(updatedAt: number): boolean {
    return this.times.has(updatedAt)
  }

  /**
   * Leaves out files and folders that the other program will probably remove again. A folder comes when a file in it does.
   * What is still there after a while stays.
   */
  withoutWaiting(entries: FolderEntry[], isStored: (path: string) => boolean): FolderEntry[] {
    const left = new Map(
      entries.flatMap(entry => (isStored(entry.filepath) || !this.waits(entry) ? [[entry.filepath, entry]] : [])),
    )
    for (const { dir } of [...left.values()].filter(({ isFile }) => isFile)) {
      for (let folder = this.waiting.get(dir); folder && !isStored(folder.entry.filepath);) {
        left.set(folder.entry.filepath, folder.entry)
        folder = this.waiting.get(folder.entry.dir)
      }
    }
    return [...left.values()]
  }

  hasWaited(path: string): boolean {
    return this.waiting.has(path)
  }

  get hasWaiting(): boolean {
    return [...this.waiting.values()].some(({ since }) => Date.now() - since < PATIENCE)
  }

  private waits(entry: FolderEntry): boolean {
    const { filepath, updatedAt = '', isFile } = entry
    if (!this.places.has(filepath) && !(isFile && this.knows(Date.parse(updatedAt)))) return false
    const known = this.waiting.get(filepath)
    const since = known && Date.now() - known.since < FORGOTTEN_AFTER ? known.since : Date.now()
    this.waiting.set(filepath, { entry, since })
    return Date.now() - since < PATIENCE
  }

  private follow({ table, key: id, obj, oldObj }: ChangeRecord): void {
    if (!this.tables.includes(table) || !this.isWanted()) return
    const since = Date.now()
    const time = typeof obj?.updatedAt === 'string' ? Date.parse(obj.updatedAt) : 0
    // Archives and some disks keep whole seconds alone, which many files share.
    if (time % 1000 !== 0) {
      const known = this.times.get(time)
      this.times.delete(time)
      this.times.set(time, { id: known && known.id !== id ? null : id, since })
    }
    const path = oldObj?.filepath
    if (obj && typeof path === 'string' && obj.filepath !== path) {
      this.places.delete(path)
      this.places.set(path, { id, since })
    }
    this.noting ??= setTimeout(() => {
      this.noting = undefined
      this.note().catch(reportUnlessClosed(`Former places in vault ${this.database.name} were not noted`))
    }, NOTED_AFTER)
  }

  private async load(): Promise<void> {
    const row = await this.database.table<Row>(FOLDER_STATE).get(KEY)
    this.places = new Map([...(row?.places ?? []), ...this.places])
    this.times = new Map([...(row?.times ?? []), ...this.times])
  }

  private async note(): Promise<void> {
    await this.ready()
    forgetOld(this.places)
    forgetOld(this.times)
    for (const [path, { since }] of this.waiting) if (isOld(since)) this.waiting.delete(path)
    const row: Row = { id: KEY, places: this.places, times: this.times }
    await this.database.write([FOLDER_STATE], {}, transaction => transaction.table<Row>(FOLDER_STATE).put(row))
  }
}

/** The oldest come first. */
function forgetOld<Key>(held: Map<Key, Holder>): void {
  for (const [key, { since }] of held) {
    if (!isOld(since)) return
    held.delete(key)
  }
}

function isOld(time: number): boolean {
  return time < Date.now() - REMEMBERED
}
