import { remove, sortBy } from 'lodash-es'
import { FileType } from '@/shared/constants'
import type { ChangeRecord } from '@/shared/records'
import type { FolderEntry } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import { hasOwnTime } from '../base/hasOwnTime'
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
/** Notes. A part that has more is written no more, and the next one begins. */
const LARGEST_PART = 200

interface Holder {
  /** Null for what several records have had. */
  id: string | null
  since: number
  /** When the record got another time. */
  until?: number
}

interface Notes {
  places: Map<string, Holder>
  times: Map<number, Holder>
}

/** Stored by itself, so that a note costs the same however many there were before. The id tells when the part began. */
interface Part extends Notes {
  id: string
}

const KEY = 'formerPlaces'
/** A picture that is saved together with a page has the time of that, and a folder that of the last file in it. */
const PAGES = 'documents'

/**
 * Where the files of records lay in the last hour, and which times they had. Another program may mirror the folder of this
 * device and that of another one. It then brings back a file that has just been moved here, or brings one from where it lay
 * on the other device for a moment. Such a file is no new page.
 */
export class FormerPlaces {
  private known: Notes = { places: new Map(), times: new Map() }
  private part = beginPart()
  private storedParts: string[] = []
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
    const { id = null, since = 0 } = this.known.places.get(path) ?? {}
    return id !== null && copiedAt < since + LONGEST_COPYING ? id : undefined
  }

  /** The record that had this time of change lately. A file that was made from that of a record began with its time. */
  holderAt(updatedAt: number): string | undefined {
    return this.known.times.get(updatedAt)?.id ?? undefined
  }

  /** Whether a record had this time of change lately. */
  knows(updatedAt: number): boolean {
    return this.known.times.has(updatedAt)
  }

  /**
   * Leaves out files and folders that the other program will probably remove again, and what folders lie in these. A folder
   * comes when a file in it does. What is still there after a while stays.
   */
  withoutWaiting(entries: FolderEntry[], isStored: (path: string) => boolean): FolderEntry[] {
    const left = new Map(
      entries.flatMap(entry => (isStored(entry.filepath) || !this.waits(entry) ? [[entry.filepath, entry]] : [])),
    )
    for (const entry of sortBy([...left.values()], 'filepath').filter(({ isFile }) => !isFile)) {
      const isInWaiting = this.waiting.has(entry.dir) && !left.has(entry.dir) && !isStored(entry.dir)
      if (isInWaiting && !isStored(entry.filepath) && this.awaits(entry)) left.delete(entry.filepath)
    }
    for (const { dir } of left.values()) {
      for (let folder = this.waiting.get(dir); folder && !isStored(folder.entry.filepath);) {
        left.set(folder.entry.filepath, folder.entry)
        folder = this.waiting.get(folder.entry.dir)
      }
    }
    // A page may show a picture that has got its former name again.
    for (const entry of entries) if (entry.filetype === FileType.ATTACHMENT) left.set(entry.filepath, entry)
    return [...left.values()]
  }

  /**
   * Whether somebody has copied the file of a record there. Where the file of a page lay until lately, it is rather that
   * page, brought back by another sync program. And if the page had changed before, the file comes from another device.
   */
  isCopy(path: string): boolean {
    const waiting = this.waiting.get(path)
    if (!waiting || this.holderOf(path)) return false
    const { until = Infinity } = this.known.times.get(Date.parse(waiting.entry.updatedAt ?? '')) ?? {}
    return waiting.since < until
  }

  /**
   * The record whose file lay there until lately, for a file that has been there again for so long that the other program
   * will leave it.
   */
  holderOfReturned(path: string): string | undefined {
    const { since = Infinity } = this.waiting.get(path) ?? {}
    return Date.now() - since < PATIENCE ? undefined : this.holderOf(path, since)
  }

  /**
   * Notes a file that another program has put in place of a record's, which may belong to a record that is yet to come from
   * the cloud. Answers whether to wait for that.
   */
  awaits(entry: FolderEntry): boolean {
    const known = this.waiting.get(entry.filepath)
    // The clock can have been set back meanwhile.
    const since = known && Math.abs(Date.now() - known.since) < FORGOTTEN_AFTER ? known.since : Date.now()
    this.waiting.set(entry.filepath, { entry, since })
    return Date.now() - since < PATIENCE
  }

  /** Whether the record has left another place lately. */
  hasMoved(id: string): boolean {
    return [...this.known.places.values()].some(holder => holder.id === id && !isOld(holder.since))
  }

  get hasWaiting(): boolean {
    return [...this.waiting.values()].some(({ since }) => Date.now() - since < PATIENCE)
  }

  /** These records are about to be stored. Their files may be here already. */
  expect(table: string, records: { id: string; updatedAt?: string }[]): void {
    if (table !== PAGES || !this.isWanted()) return
    for (const { id, updatedAt = '' } of records) {
      const time = Date.parse(updatedAt)
      if (!this.knows(time)) this.noteTime(time, id)
    }
  }

  /** This page has its file back, which may have the time of others, too. */
  adopt(id: string, { updatedAt = '' }: FolderEntry): void {
    this.noteTime(Date.parse(updatedAt), id)
  }

  private waits(entry: FolderEntry): boolean {
    const { filepath, updatedAt = '', isFile } = entry
    if (!this.known.places.has(filepath) && !(isFile && this.knows(Date.parse(updatedAt)))) return false
    return this.awaits(entry)
  }

  private follow({ table, key: id, obj, oldObj }: ChangeRecord): void {
    if (!this.tables.includes(table) || !this.isWanted()) return
    if (table === PAGES) {
      const [time, formerTime] = [obj, oldObj].map(record => Date.parse(String(record?.updatedAt))) as [number, number]
      this.noteTime(time, id)
      if (time !== formerTime) this.leaveTime(formerTime, id)
    }
    const path = oldObj?.filepath
    if (obj && typeof path === 'string' && obj.filepath !== path) {
      for (const { places } of [this.known, this.part]) renew(places, path, { id, since: Date.now() })
    }
    this.noting ??= setTimeout(() => {
      this.noting = undefined
      this.note().catch(reportUnlessClosed(`Former places in vault ${this.database.name} were not noted`))
    }, NOTED_AFTER)
  }

  private noteTime(time: number, id: string): void {
    if (Number.isNaN(time) || !hasOwnTime(time)) return
    const former = this.known.times.get(time)
    const holder = { id: former && former.id !== id ? null : id, since: Date.now() }
    for (const { times } of [this.known, this.part]) renew(times, time, holder)
  }

  private leaveTime(time: number, id: string): void {
    const holder = this.known.times.get(time)
    if (holder?.id === id)
      for (const { times } of [this.known, this.part]) renew(times, time, { ...holder, until: Date.now() })
  }

  private async load(): Promise<void> {
    const rows = await this.database.table<Part>(FOLDER_STATE).list()
    const parts = rows.filter(({ id }) => id.startsWith(KEY))
    this.storedParts = idsOf(parts)
    const notes = [...parts, this.known]
    this.known = {
      places: joinNotes(notes.map(({ places }) => places)),
      times: joinNotes(notes.map(({ times }) => times)),
    }
  }

  private async note(): Promise<void> {
    await this.ready()
    forgetOld(this.known.places)
    forgetOld(this.known.times)
    for (const [path, { since }] of this.waiting) if (isOld(since)) this.waiting.delete(path)
    const { part } = this
    const began = beginningOf(part.id)
    const oldParts = remove(this.storedParts, id => beginningOf(id) < began - 2 * REMEMBERED)
    if (!this.storedParts.includes(part.id)) this.storedParts.push(part.id)
    if (part.places.size + part.times.size > LARGEST_PART || isOld(began)) this.part = beginPart()
    await this.database.write([FOLDER_STATE], {}, async transaction => {
      const table = transaction.table<Part>(FOLDER_STATE)
      await table.put(part)
      if (oldParts.length > 0) await table.deleteMany(oldParts)
    })
  }
}

function beginPart(): Part {
  return { id: `${KEY} ${Date.now()}`, places: new Map(), times: new Map() }
}

function beginningOf(partId: string): number {
  return Number(partId.slice(KEY.length))
}

function joinNotes<Key>(parts: Map<Key, Holder>[]): Map<Key, Holder> {
  const joined = new Map<Key, Holder>()
  for (const [key, holder] of parts.flatMap(part => [...part])) renew(joined, key, holder)
  return joined
}

/** The latest comes last. */
function renew<Key>(held: Map<Key, Holder>, key: Key, holder: Holder): void {
  held.delete(key)
  held.set(key, holder)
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
