import type { CloudState } from '../protocol/cloudStates'
import { isSealed, openRecords } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Pull } from './Arrival'

export interface OpenedRow {
  sealed: SyncedRecord
  opened: SyncedRecord
}

/** One for each row; null for one that cannot be trusted. */
export async function openRows(
  { vaultId }: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  _states: Map<string, CloudState>,
): Promise<(OpenedRow | null)[]> {
  const opened = await openRecords(service, vaultId, rows)
  return opened.map((record, index) => (isSealed(service, record) ? null : { sealed: rows[index]!, opened: record }))
}
