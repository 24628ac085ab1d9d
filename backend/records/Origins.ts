import { groupBy, mapValues } from 'lodash-es'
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
  next: number
  revision: number
  start: number
  body: string | null
}

/**
 * From which rows records went on since each start of the backend (`Origin`). Should a backup have been put back before
 * that start, devices with later texts need them: with the common row they can tell what was removed from what was added.
 */
export class Origins {
  constructor(
    private readonly storage: Storage,
    private readonly start: number,
  ) {
    storage.run('DELETE FROM rowOrigins WHERE next < ?', start - KEPT)
  }

  /** Called before a row is replaced. Of those that were here at the start it keeps a copy. */
  keepReplaced({ userId, vaultId }: Scope, kind: Kind, record: StoredRecord, next: number): void {
    if (!joinedKinds.includes(kind)) return
    const { storage, start } = this
    const key = [userId, vaultId, kind, record.id]
    storage.run(
      `INSERT INTO rowOrigins
       SELECT userId, vaultId, kind, id, ?, revision, ?, body FROM records
       WHERE userId = ? AND vaultId = ? AND kind = ? AND id = ? AND isDeleted = 0 AND revision < ?`,
      ...[next, start, ...key, start],
    )
    if (!record['encryptedData']) return
    // What is sealed from now on must not be left here in the clear. A published page has an empty sealed text.
    const isOpen = "ifnull(json_extract(body, '$.encryptedData'), '') = ''"
    storage.run(`DELETE FROM rowOrigins WHERE userId = ? AND vaultId = ? AND kind = ? AND id = ? AND ${isOpen}`, ...key)
  }

  noteReturned(
    { userId, vaultId }: Scope,
    kind: Kind,
    record: StoredRecord,
    { isUnchanged, earlier = [], ...latest }: ReturnedRow,
    next: number,
  ): void {
    if (!joinedKinds.includes(kind)) return
    for (const { revision, start, row } of [{ ...latest, ...(isUnchanged && { row: record }) }, ...earlier]) {
      // It may have been published then, and be private by now.
      const isKept = row && (row['encryptedData'] || !record['encryptedData'])
      this.storage.run(
        'INSERT OR REPLACE INTO rowOrigins VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
        ...[userId, vaultId, kind, record.id, next, revision, start, isKept ? JSON.stringify(row) : null],
      )
    }
  }

  /** By the records' ids, for a device that has seen this revision before the backup was put back. */
  find({ userId, vaultId }: Scope, kind: Kind, ids: string[], lostRevision: number): Record<string, Origin[]> {
    const rows = this.storage.all<StoredOrigin>(
      `SELECT id, next, revision, start, body FROM rowOrigins
       WHERE userId = ? AND vaultId = ? AND kind = ? AND id IN (SELECT value FROM json_each(?)) AND next > ?`,
      ...[userId, vaultId, kind, JSON.stringify(ids), lostRevision],
    )
    const toOrigin = ({ id: _id, body, ...origin }: StoredOrigin): Origin => ({
      ...origin,
      row: body === null ? undefined : (JSON.parse(body) as StoredRecord),
    })
    return mapValues(groupBy(rows, 'id'), ofRecord => ofRecord.map(toOrigin))
  }
}
