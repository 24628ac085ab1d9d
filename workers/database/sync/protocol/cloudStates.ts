import type { Database } from '../../layer/Database'
import type { WriteTransaction } from '../../layer/Transaction'
import { recordKey } from '../changeSets/readChangesSince'
import type { SyncedRecord } from '../services/SyncableService'

export const CLOUD_STATES = '_cloudStates'
export const cloudStatesSchema = { indexes: { isOwed: {} } }

/**
 * What this device knows of a record's row in the cloud. Every write names the revision that it is based on. If another
 * device has changed the row since, the backend refuses the write, and this device pulls and joins both changes first.
 */
export interface CloudState {
  table: string
  key: string
  /** Null when the cloud has no row; undefined when nobody knows. */
  revision?: number | null
  /**
   * The row of that revision as it travelled, so sealed where the vault is. What both this device and another have
   * changed since then can be joined. Only of records that `keepsRows`.
   */
  row?: SyncedRecord
  /**
   * The cloud has forgotten the record, or its deletion, since a backup was put back. This is the revision that the device
   * had of it, until it has sent that or has joined it with what is there by then. `row` is that of this revision.
   */
  lost?: { revision: number; /** The last start that the device knew by then. */ start: number }
  /** Of a deleted record: the `updatedAt` that it had. */
  deletedState?: unknown
  /** A row that was sent after that one and not answered. The cloud may have it. */
  sentRow?: SyncedRecord
  /** The row had the proof of an encrypted vault. A later row without one is not from a device of the account. */
  isSealed?: boolean
  /**
   * Fields that still have to be sent although the change log does not name them: those that a pull has joined, and
   * those that the cloud refused. For a record that is not stored here, its deletion has to be sent.
   */
  owed?: string[]
  /** The record is too large for the cloud. It is sent again when it has changed. */
  isTooLarge?: boolean
  /** Of a deleted page of a day: that day. Images and versions that arrive for it go to the day's present page. */
  day?: string
  /** This device has joined another page of the day into this one, and the cloud has yet to get that. */
  hasJoinedDay?: boolean
  /** Of a record that was the same as another one: the id of that. What arrives may still name this one. */
  mergedInto?: string
}

/** By the records' ids. */
export async function readCloudStates(
  database: Database,
  table: string,
  keys: readonly string[],
): Promise<Map<string, CloudState>> {
  const states = await database.table<CloudState>(CLOUD_STATES).getExisting(keys.map(key => recordKey({ table, key })))
  return new Map(states.map(state => [state.key, state]))
}

/** Of records that were merged into others: the ids of those by theirs, however often they were merged since. */
export async function readMerged(
  database: Database,
  table: string,
  ids: readonly string[],
): Promise<Map<string, string>> {
  const mergedInto = new Map<string, string>()
  for (let next = [...new Set(ids)]; next.length > 0;) {
    const states = await readCloudStates(database, table, next)
    const found = [...states.values()].flatMap(({ key, mergedInto: id }) => (id ? [[key, id] as const] : []))
    next = found.flatMap(([, id]) => (mergedInto.has(id) || states.has(id) ? [] : id))
    for (const [key, id] of found) {
      const last = mergedInto.get(id) ?? id
      mergedInto.set(key, last)
      for (const [former, target] of mergedInto) if (target === key) mergedInto.set(former, last)
    }
  }
  return mergedInto
}

export async function listOwedStates(database: Database, tables: readonly string[]): Promise<CloudState[]> {
  const owed = await database.table<CloudState>(CLOUD_STATES).listByIndex('isOwed', [1])
  return owed.filter(({ table }) => tables.includes(table))
}

export async function writeCloudStates(transaction: WriteTransaction, states: CloudState[]): Promise<void> {
  const table = transaction.table(CLOUD_STATES)
  await Promise.all(
    states.map(state => table.put({ ...state, id: recordKey(state), isOwed: state.owed ? 1 : undefined })),
  )
}

export async function storeCloudStates(database: Database, states: CloudState[]): Promise<void> {
  if (states.length > 0) await database.write([CLOUD_STATES], {}, transaction => writeCloudStates(transaction, states))
}

export async function forgetCloudStates(database: Database): Promise<void> {
  await database.write([CLOUD_STATES], {}, transaction => transaction.table(CLOUD_STATES).clear())
}

export function isInCloud(state: CloudState | undefined): boolean {
  return typeof state?.revision === 'number'
}
