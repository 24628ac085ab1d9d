import type { Database } from '../../layer/Database'
import type { WriteTransaction } from '../../layer/Transaction'
import { recordKey } from '../changeSets/readChangesSince'

export const CLOUD_STATES = '_cloudStates'
export const cloudStatesSchema = { indexes: { isOwed: {} } }

/**
 * What this device knows of a record's row in the cloud. Every write names the revision that it knows, and is refused
 * when the row has another: so two edits that did not know of each other always meet on one device, which has both.
 */
export interface CloudState {
  table: string
  key: string
  /** Null when the cloud has no row; undefined when nobody knows. */
  revision?: number | null
  /** The row bears the proof of an encrypted vault, and must never come without one again. */
  isSealed?: boolean
  /**
   * Fields that the cloud has yet to get although the change log does not tell of them: what a pull has joined, and what
   * could not be sent. Of a record that is not stored, the deletion is owed.
   */
  owed?: string[]
  /** The cloud does not take what is owed, for its size. It is sent again when the record has changed. */
  isTooLarge?: boolean
  /** Of a day's page that is gone. What was made for it belongs to the page that the day has now. */
  day?: string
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
