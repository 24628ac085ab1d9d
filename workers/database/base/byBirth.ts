import { readFileIdTime } from '@/shared/vaultFolder'
import { timeOf, type CommonFields } from './Fields'

const MINUTE = 60_000

export function birthOf({ id, createdAt }: CommonFields): number {
  return readFileIdTime(id) ?? timeOf(createdAt)
}

/** A record that was made in velnor comes first, unless it is surely later. Clocks differ a little. */
export function byBirth(a: CommonFields, b: CommonFields): number {
  const leadOf = (record: CommonFields) => (isFromFile(record) ? 0 : MINUTE)
  return birthOf(a) - leadOf(a) - (birthOf(b) - leadOf(b)) || (a.id < b.id ? -1 : 1)
}

/** Whether the record began as a file, on whichever device. */
export function isFromFile({ id }: { id: string }): boolean {
  return readFileIdTime(id) !== null
}
