import { sortedLastIndexBy } from 'lodash-es'
import { tooLarge, type DeletionTerms, type ReturnedRow } from '@/shared/cloud/contract'
import { requireLight } from '../http/limitJson'
import { Refusal } from '../http/Refusal'
import type { Publications } from '../sharing/Publications'
import type { SecretBox } from '../storage/SecretBox'
import type { Storage } from '../storage/Storage'
import { DeletedPictures } from './DeletedPictures'
import type { Kind } from './kinds'
import { Starts } from './Starts'

/** Whose records: every query names the user, so that nobody reaches another's. No vault is the empty text. */
export interface Scope {
  userId: string
  vaultId: string
}

export interface StoredRecord {
  id: string
  [field: string]: unknown
}

/** As a device sends it. These fields are not stored with the record. */
export interface SentRecord extends StoredRecord {
  baseRevision?: unknown
  returned?: ReturnedRow
  /** The account's key set with which it is sealed (`keySetId`). */
  sealedFor?: unknown
}

interface StoredRow {
  revision: number
  isDeleted: 0 | 1
}

export interface Written {
  id: string
  revision?: number
  /**
   * The record has come into a published folder, or has left one. That changes it once more, and its writer has yet to
   * fetch the change.
   */
  isSettled?: boolean
  /** The record says that it is published, and is not. It is of an encrypted vault, so its writer has to change that. */
  isUnpublished?: boolean
}

export interface Span {
  since: number
  isDeleted: boolean
  after?: number
  limit?: number
  /** Revisions that the device has written itself, from the first to the last of each run. */
  except?: [number, number][]
}

export interface List {
  /** JSON texts, as they are stored and sent. */
  entries: Iterable<string>
  /** Where a list that the limit has cut goes on. */
  next?: number
}

/** Milliseconds. What a device sends at a time takes a few hundredths of a second. */
const longestBatch = 500

/** Bytes. What a weak line has begun to bring when it breaks is fetched again. */
const largestSlice = 500_000

/** Bytes. The record of an account is read with each of its requests. */
const largestUser = 1024 * 1024

const whereOne = 'WHERE userId = ? AND vaultId = ? AND kind = ? AND id = ?'

/**
 * The records of all accounts, each with the time and the `revision` of its last write. A deleted one leaves its id.
 * A writer that names a `baseRevision` (null: no record) is refused when somebody else has written since.
 */
export class Records {
  /**
   * The first revision that is given since this start. It comes from the clock, and so behind all that were ever given,
   * also when a backup was put back that does not know of the latest.
   */
  readonly start: number
  readonly starts: Starts
  readonly deletedPictures: DeletedPictures
  private lastTime: number

  constructor(
    private readonly storage: Storage,
    private readonly box: SecretBox,
    private readonly publications: Publications,
  ) {
    const last = storage.one<{ receivedAt: number }>('SELECT receivedAt FROM records ORDER BY revision DESC LIMIT 1')
    this.lastTime = last?.receivedAt ?? 0
    this.start = Math.max(this.lastRevision + 1, Date.now() * 1000)
    this.starts = new Starts(storage, this)
    this.deletedPictures = new DeletedPictures(storage)
  }

  /**
   * The time by the backend's clock. It never goes back, even if the machine's clock does: devices ask for what came
   * since a time.
   */
  now(): number {
    return (this.lastTime = Math.max(this.lastTime, Date.now()))
  }

  hasVault(userId: string, vaultId: string): boolean {
    return isThere(this.row({ userId, vaultId: '' }, 'vaults', vaultId))
  }

  find(scope: Scope, kind: Kind, id: string): StoredRecord | undefined {
    const row = this.storage.one<{ body: string }>(
      `SELECT body FROM records ${whereOne} AND isDeleted = 0`,
      ...[scope.userId, scope.vaultId, kind, id],
    )
    return row && (JSON.parse(this.open(row.body)) as StoredRecord)
  }

  /** Finds records by their ids. Null stands for one that was deleted. */
  findAll({ userId, vaultId }: Scope, kind: Kind, ids: string[]): Map<string, StoredRecord | null> {
    const rows = this.storage.all<{ id: string; body: string; isDeleted: 0 | 1 }>(
      `SELECT id, body, isDeleted FROM records
       WHERE userId = ? AND vaultId = ? AND kind = ? AND id IN (SELECT value FROM json_each(?))`,
      ...[userId, vaultId, kind, JSON.stringify(ids)],
    )
    return new Map(
      rows.map(({ id, body, isDeleted }) => [id, isDeleted ? null : (JSON.parse(this.open(body)) as StoredRecord)]),
    )
  }

  /**
   * Each record is read when it is its turn, so that a large vault never stands in memory as a whole. One that is
   * written again until then is left out: it comes with what has changed since.
   */
  list({ userId, vaultId }: Scope, kind: Kind, span: Span): List {
    const { since, isDeleted, after = 0, limit = -1, except = [] } = span
    const rows = this.storage.all<{ revision: number }>(
      `SELECT revision FROM records
       WHERE userId = ? AND vaultId = ? AND kind = ? AND isDeleted = ? AND receivedAt >= ? AND revision > ?
       ORDER BY receivedAt, revision LIMIT ?`,
      // The database would take seconds to leave out the device's own revisions, and nobody else would be answered. So
      // it reads them all, and they are left out below.
      ...[userId, vaultId, kind, Number(isDeleted), since, after, except.length > 0 ? -1 : limit],
    )
    const isExcepted = withinRuns(except)
    const revisions = rows.flatMap(({ revision }) => (isExcepted(revision) ? [] : revision))
    const given = limit < 0 ? revisions : this.withinSize(revisions.slice(0, limit))
    const isCut = given.length === limit || given.length < revisions.length
    return { entries: this.textsOf(given), next: isCut ? given.at(-1) : undefined }
  }

  private withinSize(revisions: number[]): number[] {
    const query = 'SELECT octet_length(body) AS size FROM records WHERE revision = ?'
    let sum = 0
    const last = revisions.findIndex(revision => {
      sum += this.storage.one<{ size: number }>(query, revision)!.size
      return sum > largestSlice
    })
    return last < 0 ? revisions : revisions.slice(0, last + 1)
  }

  private *textsOf(revisions: number[]): Generator<string> {
    for (const revision of revisions) {
      const row = this.storage.one<{ body: string }>('SELECT body FROM records WHERE revision = ?', revision)
      if (row) yield this.open(row.body)
    }
  }

  /** Stores whole records. One that exists is replaced. */
  create(scope: Scope, kind: Kind, records: SentRecord[]): Written[] {
    return this.storage.together(() =>
      inTime(records, ({ baseRevision, returned, sealedFor: _keySet, ...record }) => {
        const row = this.row(scope, kind, record.id)
        requireUnchanged(row, baseRevision)
        if (row?.isDeleted && returned) requireNotDeletedSince(row, returned)
        return this.writeSettled(scope, kind, record)
      }),
    )
  }

  /** Sets the given fields of stored records. A deleted one stays so, which the writer learns with its next pull. */
  update(scope: Scope, kind: Kind, changes: SentRecord[]): Written[] {
    return this.storage.together(() =>
      inTime(changes, ({ baseRevision, returned: _returned, sealedFor: _keySet, ...change }) => {
        const row = this.row(scope, kind, change.id)
        requireUnchanged(row, baseRevision)
        if (!row) throw new Refusal(404, `unknown record ${change.id}`)
        const stored = this.find(scope, kind, change.id)
        return stored ? this.writeSettled(scope, kind, { ...stored, ...change }) : { id: change.id }
      }),
    )
  }

  /** That a record was deleted which is unknown here is noted only for a writer who knows that it is unknown. */
  delete(scope: Scope, kind: Kind, id: string, terms: DeletionTerms = {}): Written {
    const { baseRevision, changedAt } = terms
    const { storage } = this
    const { userId, vaultId } = scope
    const row = this.row(scope, kind, id)
    if (row ? row.isDeleted : baseRevision !== null) return { id }
    requireUnchanged(row, baseRevision)
    if (kind === 'vaults') this.requireQuiet(userId, id, terms)
    return storage.together(() => {
      const written = this.write(scope, kind, { id, changedAt, deletedAt: new Date(this.now()).toISOString() }, true)
      if (kind === 'images') {
        storage.run('DELETE FROM imageBytes WHERE userId = ? AND vaultId = ? AND id = ?', userId, vaultId, id)
      }
      if (kind === 'vaults') {
        storage.run('DELETE FROM records WHERE userId = ? AND vaultId = ?', userId, id)
        this.publications.withdrawVault(userId, id)
        this.deletedPictures.erase(userId)
      }
      return written
    })
  }

  private requireQuiet(userId: string, vaultId: string, { unchangedSince, lastRevision }: DeletionTerms): void {
    const news = this.storage.one(
      `SELECT 1 FROM records
       WHERE userId = ? AND vaultId = ? AND isDeleted = 0 AND (receivedAt >= ? OR revision > ?) LIMIT 1`,
      ...[userId, vaultId, unchangedSince ?? Number.MAX_SAFE_INTEGER, lastRevision ?? Number.MAX_SAFE_INTEGER],
    )
    if (news) throw new Refusal(409, 'changed meanwhile')
  }

  get lastRevision(): number {
    return this.storage.one<{ seq: number }>("SELECT seq FROM sqlite_sequence WHERE name = 'records'")?.seq ?? 0
  }

  /** Without the text, which can be long, and then takes a while to read. */
  private row({ userId, vaultId }: Scope, kind: Kind, id: string): StoredRow | undefined {
    return this.storage.one(`SELECT revision, isDeleted FROM records ${whereOne}`, userId, vaultId, kind, id)
  }

  /**
   * A record can name the address of another one. Taking it away is a second write, with a revision that its writer does
   * not know and fetches like any other.
   */
  private writeSettled(scope: Scope, kind: Kind, record: StoredRecord): Written {
    const written = this.write(scope, kind, record)
    const isShared = kind === 'documents' || kind === 'projects'
    if (!isShared || !this.publications.hasForeignAddress(scope, kind, record)) return written
    if (record['sealProof']) return { ...written, isUnpublished: true }
    this.write(scope, kind, { ...record, sharingUuid: null })
    return { ...written, isSettled: true }
  }

  /** Replaces only the record itself. Should another one have the new revision already, the write fails. */
  private write(scope: Scope, kind: Kind, record: StoredRecord, isDeleted = false): Written & { revision: number } {
    const { storage } = this
    const { id } = record
    const { lastRevision: before, start } = this
    if (before < start) this.starts.note(start, before)
    const revision = Math.max(before + 1, start)
    const body = JSON.stringify({ ...record, revision })
    // Many changes could make of a record what none of them may bring.
    requireLight(body, kind === 'user' ? largestUser : undefined)
    storage.run(`DELETE FROM records ${whereOne}`, scope.userId, scope.vaultId, kind, id)
    storage.run(
      'INSERT INTO records VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
      ...[revision, scope.userId, scope.vaultId, kind, id],
      ...[this.now(), Number(isDeleted), kind === 'integrations' && !isDeleted ? this.box.seal(body) : body],
    )
    this.publications.forgetPictures(scope)
    if (kind === 'documents' || kind === 'projects') this.publications.follow(scope, kind, record)
    return { id, revision }
  }

  /**
   * Integrations hold tokens and keys, and are stored sealed. One that cannot be opened is an error: left out of the
   * answer, it would be taken for deleted.
   */
  private open(body: string): string {
    const text = body.startsWith('{') ? body : this.box.open(body)
    if (!text) throw new Error('An integration cannot be opened: the secret is not the one that it was sealed with')
    return text
  }
}

/**
 * Nobody is answered while a batch is stored, and a short one can change large records again and again. Devices send the
 * records of one that is refused here one by one.
 */
function inTime<Item, Result>(items: Item[], store: (item: Item) => Result): Result[] {
  const end = performance.now() + longestBatch
  return items.map(item => {
    if (performance.now() > end) throw new Refusal(tooLarge, 'too much for one batch')
    return store(item)
  })
}

/** Whether a revision lies in one of the runs. */
function withinRuns(runs: [number, number][]): (revision: number) => boolean {
  const sorted = [...runs].sort(([a], [b]) => a - b)
  // For each run: the last revision of all those that begin with it or before it.
  let reached = -Infinity
  const ends = sorted.map(([, last]) => (reached = Math.max(reached, last)))
  return revision => {
    const next = sortedLastIndexBy(sorted, [revision, 0], ([first]) => first)
    return next > 0 && ends[next - 1]! >= revision
  }
}

function isThere(row: StoredRow | undefined): row is StoredRow {
  return row?.isDeleted === 0
}

function requireUnchanged(row: StoredRow | undefined, baseRevision: unknown): void {
  if (baseRevision === undefined || baseRevision === (isThere(row) ? row.revision : null)) return
  throw new Refusal(409, 'changed meanwhile')
}

/** The device does not know yet that another one has deleted the record after that revision. */
function requireNotDeletedSince(row: StoredRow, returned: ReturnedRow): void {
  if (row.revision > returned.revision) throw new Refusal(409, 'deleted meanwhile')
}
