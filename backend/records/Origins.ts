import type { Origin, ReturnedRow } from '@/shared/cloud/contract'
import type { Storage } from '../storage/Storage'
import type { Kind } from './kinds'
import type { Scope, StoredRecord } from './Records'

/** Those in which two people can write at the same time. */
const joinedKinds: readonly Kind[] = ['documents', 'events']
/** Microseconds. A device that comes back later after a backup was put back gets nothing from here. */
const KEPT = 30 * 24 * 3600_000_000

interface StoredOrigin {
  id: string
  revision: number
  knownStart: number | null
  body: string | null
}

/**
 * From which rows the texts of records went on since each start of the backend (`Origin`). Should a backup have been put
 * back before that start, devices with later texts need them: with the common row they can tell what was removed from
 * what was added.
 */
export class Origins {
  constructor(
    private readonly storage: Storage,
    private readonly start: number,
  ) {
    storage.run('DELETE FROM origins WHERE start < ?', start - KEPT)
  }

  /** Called before a row is replaced. Of those that were here at the start it keeps a copy. */
  keepReplaced({ userId, vaultId }: Scope, kind: Kind, record: StoredRecord): void {
    if (!joinedKinds.includes(kind)) return
    const { storage, start } = this
    const key = [userId, vaultId, kind, record.id]
    storage.run(
      `INSERT OR IGNORE INTO origins
       SELECT userId, vaultId, kind, id, ?, revision, NULL, body FROM records
       WHERE userId = ? AND vaultId = ? AND kind = ? AND id = ? AND isDeleted = 0 AND revision < ?`,
      ...[start, ...key, start],
    )
    if (!record['encryptedData']) return
    // What is sealed from now on must not be left here in the clear.
    const isOpen = "json_extract(body, '$.encryptedData') IS NULL"
    storage.run(`DELETE FROM origins WHERE userId = ? AND vaultId = ? AND kind = ? AND id = ? AND ${isOpen}`, ...key)
  }

  /** Of two rows that devices have sent back of one record, the later one counts: what was joined holds both. */
  noteReturned({ userId, vaultId }: Scope, kind: Kind, record: StoredRecord, returned: ReturnedRow): void {
    if (!joinedKinds.includes(kind)) return
    const row = returned.isUnchanged ? record : returned.row
    this.storage.run(
      `INSERT INTO origins VALUES (?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET
         revision = excluded.revision, knownStart = excluded.knownStart, body = excluded.body
       WHERE knownStart IS NOT excluded.knownStart OR revision < excluded.revision`,
      ...[userId, vaultId, kind, record.id, this.start],
      ...[returned.revision, returned.start, row ? JSON.stringify(row) : null],
    )
  }

  /** By the records' ids, for a device that has seen this revision before the backup was put back. */
  find({ userId, vaultId }: Scope, kind: Kind, ids: string[], lostRevision: number): Record<string, Origin> {
    // The best comes last: the latest row that was sent back, or else the earliest that was replaced.
    const rows = this.storage.all<StoredOrigin>(
      `SELECT id, revision, knownStart, body FROM origins
       WHERE userId = ? AND vaultId = ? AND kind = ? AND id IN (SELECT value FROM json_each(?)) AND start > ?
       ORDER BY knownStart IS NOT NULL, iif(knownStart IS NULL, -start, revision)`,
      ...[userId, vaultId, kind, JSON.stringify(ids), lostRevision],
    )
    return Object.fromEntries(
      rows.map(({ id, revision, knownStart: start, body }) => [
        id,
        { revision, start, row: body === null ? null : (JSON.parse(body) as StoredRecord) },
      ]),
    )
  }
}
