import type { Session } from '../protocol/Session'
import { isSealed } from '../services/recordFields'
import { sealProofOf } from '../services/sealProof'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'

/**
 * The records as the cloud may see them, in the order given. Most are stored sealed; those that the sealing of their
 * vault has not reached yet do not leave in the clear for that.
 */
export async function encryptChanges(
  { context, vaultId }: Session,
  service: SyncableService,
  records: SyncedRecord[],
): Promise<SyncedRecord[]> {
  const { encryption } = service.indexedDB
  const keys = vaultId && (await encryption.shouldEncrypt(vaultId)) && context.$deviceService.keys.unlocked
  if (!keys) return records

  const open: SyncedRecord[] = []
  for (const record of records)
    if (!isSealed(service, record) && !(await service.staysOpen?.(record))) open.push(record)
  const sealed = new Map((await encryption.encryptContentBulk(vaultId, open)).map(record => [record.id, record]))
  return records
    .map(record => sealed.get(record.id) ?? record)
    .map(row => ({ ...row, sealProof: sealProofOf(keys, vaultId, service.tableName, row) }))
}
