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
}

/** All that this device has of a record. */
export interface Held {
  id: string
  /** What is stored, as it is and opened. */
  read: SyncedRecord | null
  stored: SyncedRecord | null
  state: CloudState
  /** What the cloud has not accepted of it. */
  edit?: Edit
}

/** What becomes of a record in a pull. */
export interface Arrival extends Held {
  /** Opened and whole; null when it goes, or does not come. */
  record: SyncedRecord | null
  /** The row of the cloud, as it came and opened. */
  row?: OpenedRow
  /** A page whose text would be gone from every device with this. */
  loser?: SyncedRecord
  /** The page of the same day into which this one is merged. */
  heirId?: string
}

/** One for each id. The caller has the records' turn. */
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
  return ids.map(id => {
    const place = places.get(id) ?? -1
    const state = states.get(id) ?? { table, key: id }
    return { id, read: rows[place] ?? null, stored: opened[place] ?? null, state, edit: edits.get(id) }
  })
}

/** Nothing but what is known of the cloud changes. */
export function unchanged(held: Held, state: Partial<CloudState>): Arrival {
  return { ...held, record: held.stored, state: { ...held.state, ...state } }
}
