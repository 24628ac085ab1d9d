import type { Session } from '../protocol/Session'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'

/** The records as the cloud may see them, in the order given. */
export function sealForCloud(
  _session: Session,
  _service: SyncableService,
  records: SyncedRecord[],
): Promise<SyncedRecord[]> {
  return Promise.resolve(records)
}
