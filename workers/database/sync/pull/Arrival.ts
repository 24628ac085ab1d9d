import { compact } from 'lodash-es'
import type { LostRevisions } from '@/shared/cloud/contract'
import { idsOf } from '../../base/Fields'
import { recordKey } from '../changeSets/readChangesSince'
import { readCloudStates, type CloudState } from '../protocol/cloudStates'
import type { Session } from '../protocol/Session'
import { readEdits, type Edit } from '../services/readEdits'
import { openRecords } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { OpenedRow } from './decryptIncomingData'
import type { UnsentChanges } from './UnsentChanges'

/** One pull. */
export interface Pull extends Session {
  unsent: UnsentChanges
  /** Of the first pull after a backup was put back. */
  lost?: LostRevisions | null
  /** Before this pull may have brought another one. Pages of days that were begun here began with it. */
  dayTemplate?: string
}

/** What this device knows of a record when a row of it arrives from the cloud. */
export interface Held {
  id: string
  /** The stored record, as it was read and decrypted. */
  read: SyncedRecord | null
  stored: SyncedRecord | null
  state: CloudState
  /** Changes of it that the cloud has not got yet. */
  edit?: Edit
  /**
   * What the cloud had last, and what it may have had since, such as a row that was sent without an answer; the latest
   * first. In the clear, and only for a record that was changed or lost.
   */
  cloudRow?: SyncedRecord
  sentRows?: SyncedRecord[]
}

/** What a pull decides for one record. `storeArrivals` then stores it. */
export interface Arrival extends Held {
  /** The whole record in the clear, as it will be stored. Null when it is deleted, or not stored at all. */
  record: SyncedRecord | null
  /** The row of the cloud, as it came and opened. */
  row?: OpenedRow
  /** A page whose text is replaced and exists nowhere else. It becomes a version. */
  overwritten?: SyncedRecord
  /** Of a day's page that is merged into another one: the id of that page. */
  mergedIntoId?: string
}

/** Reads what is known of these records, one result for each id. No other work on them may run at the same time. */
export async function readHeld(pull: Pull, service: SyncableService, ids: string[]): Promise<Held[]> {
  const { vaultId, database } = pull
  const { tableName: table } = service
  const [rows, states, unsent] = await Promise.all([
    database.table<SyncedRecord>(table).getExisting(ids),
    readCloudStates(database, table, ids),
    pull.unsent.read(),
  ])
  const changes = ids.flatMap(key => unsent.get(recordKey({ table, key })) ?? [])
  const edits = new Map((await readEdits(service, vaultId, changes)).map(edit => [edit.key, edit]))
  const opened = await openRecords(service, vaultId, rows)
  const places = new Map(idsOf(rows).map((id, index) => [id, index]))
  const held = ids.map((id): Held => {
    const place = places.get(id) ?? -1
    const state = states.get(id) ?? { table, key: id }
    return { id, read: rows[place] ?? null, stored: opened[place] ?? null, state, edit: edits.get(id) }
  })
  await openCloudRows(pull, service, held)
  return held
}

async function openCloudRows({ vaultId }: Pull, service: SyncableService, held: Held[]): Promise<void> {
  const changed = held.filter(({ edit, state }) => edit || state.owed || state.lost)
  const open = async (rows: (SyncedRecord | undefined)[]) => {
    const opened = await openRecords(service, vaultId, compact(rows))
    return new Map(opened.map(row => [row.id, row]))
  }
  const [rows, sentRows] = await Promise.all([
    open(changed.map(({ state }) => state.row)),
    open(changed.map(({ state }) => state.sentRow)),
  ])
  for (const record of changed) {
    record.cloudRow = rows.get(record.id)
    record.sentRows = compact([sentRows.get(record.id)])
  }
}

/** Leaves the record as it is and only notes what the cloud has. */
export function unchanged(held: Held, state: Partial<CloudState>): Arrival {
  return { ...held, record: held.stored, state: { ...held.state, ...state } }
}
