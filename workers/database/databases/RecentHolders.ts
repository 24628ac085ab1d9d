import { remove } from 'lodash-es'
import { idsOf } from '../base/Fields'
import { UNTIL_KNOWN } from '../base/sameRecord'
import type { Database } from '../layer/Database'
import { reportUnlessClosed } from '../layer/errors'
import { FOLDER_STATE } from './vaultSchema'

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

const KEY = 'pathHistory'

/** Which records had a path or a time of change in the last hour, also over a restart. */
export class RecentHolders {
  private known: Notes = { places: new Map(), times: new Map() }
  private part = beginPart()
  private storedParts: string[] = []
  private noting: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly database: Database,
    /** Resolves when what was stored is taken in. */
    private readonly ready: () => Promise<void>,
  ) {}

  get places(): ReadonlyMap<string, Holder> {
    return this.known.places
  }

  get times(): ReadonlyMap<number, Holder> {
    return this.known.times
  }

  notePlace(path: string, id: string): void {
    for (const { places } of [this.known, this.part]) renew(places, path, { id, since: Date.now() })
    this.storeSoon()
  }

  /** What lay in the folder until lately would by now have lain in it at its new place. */
  moveFolder(from: string, to: string): void {
    for (const [path, { id }] of [...this.known.places]) {
      const place = path.startsWith(from) ? path.slice(from.length) : ''
      if (id && /^[\\/]/.test(place)) this.notePlace(to + place, id)
    }
  }

  noteTime(time: number, holder: Holder): void {
    for (const { times } of [this.known, this.part]) renew(times, time, holder)
    this.storeSoon()
  }

  takeIn(rows: readonly { id: string }[]): void {
    const parts = rows.filter((row): row is Part => row.id.startsWith(KEY))
    this.storedParts = idsOf(parts)
    const notes = [...parts, this.known]
    this.known = {
      places: joinNotes(notes.map(({ places }) => places)),
      times: joinNotes(notes.map(({ times }) => times)),
    }
  }

  private storeSoon(): void {
    this.noting ??= setTimeout(() => {
      this.noting = undefined
      this.store().catch(reportUnlessClosed(`Former places in vault ${this.database.name} were not noted`))
    }, NOTED_AFTER)
  }

  private async store(): Promise<void> {
    await this.ready()
    forgetOld(this.known.places)
    forgetOld(this.known.times)
    const { part } = this
    const began = beginningOf(part.id)
    const oldParts = remove(this.storedParts, id => beginningOf(id) < began - 2 * UNTIL_KNOWN)
    if (!this.storedParts.includes(part.id)) this.storedParts.push(part.id)
    if (part.places.size + part.times.size > LARGEST_PART || isOld(began)) this.part = beginPart()
    await this.database.write([FOLDER_STATE], {}, async transaction => {
      const table = transaction.table<Part>(FOLDER_STATE)
      await table.put(part)
      if (oldParts.length > 0) await table.deleteMany(oldParts)
    })
  }
}

export function isOld(time: number): boolean {
  return time < Date.now() - UNTIL_KNOWN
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
