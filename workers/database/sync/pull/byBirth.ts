import { readFileIdTime } from '@/shared/vaultFolder'
import { timeOf } from '../services/recordFields'
import type { SyncedRecord } from '../services/SyncableService'

const MINUTE = 60_000

export function birthOf({ id, createdAt }: SyncedRecord): number {
  return readFileIdTime(id) ?? timeOf(createdAt)
}

/** A record that was made in velnor comes first, unless it is surely later. Clocks differ a little. */
export function byBirth(a: SyncedRecord, b: SyncedRecord): number {
  const leadOf = ({ id }: SyncedRecord) => (readFileIdTime(id) === null ? MINUTE : 0)
  return birthOf(a) - leadOf(a) - (birthOf(b) - leadOf(b)) || (a.id < b.id ? -1 : 1)
}
