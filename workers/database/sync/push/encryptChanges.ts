import { sealedKeyOf } from '../../base/records/Draft'
import type { UnlockedKeys } from '../../sealing/UnlockedKeys'
import type { Session } from '../protocol/Session'
import { isSealed, openRecords } from '../services/recordFields'
import { sealProofOf } from '../services/sealProof'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'

/**
 * The records as they may leave the device, in the order given. Most are stored encrypted. While a vault is still being
 * encrypted, the others are encrypted here, so that nothing leaves in the clear.
 */
export async function encryptChanges(
  { context, vaultId }: Pick<Session, 'context' | 'vaultId'>,
  service: SyncableService,
  records: SyncedRecord[],
): Promise<SyncedRecord[]> {
  if (!vaultId || records.length === 0) return records
  const { encryption } = service.indexedDB
  const keys = (await encryption.shouldEncrypt(vaultId)) && context.$deviceService.keys.unlocked
  if (!keys) {
    await requireAccountWithoutKeys(context)
    return records
  }

  const open = await openFormer(keys, vaultId, service, records)
  for (const record of records)
    if (!isSealed(service, record) && !(await service.staysOpen?.(record))) open.push(record)
  const sealed = new Map((await encryption.encryptContentBulk(vaultId, open)).map(record => [record.id, record]))
  return records
    .map(record => sealed.get(record.id) ?? record)
    .map(row => ({ ...row, sealProof: sealProofOf(keys, vaultId, service.tableName, row), sealedFor: keys.id }))
}

/** Those that are stored as this device has sealed them with former keys, which others don't have. */
async function openFormer(
  keys: UnlockedKeys,
  vaultId: string,
  service: SyncableService,
  records: SyncedRecord[],
): Promise<SyncedRecord[]> {
  const former = records.filter(record => isSealed(service, record) && keys.isFormer(sealedKeyOf(record)))
  const opened = await openRecords(service, vaultId, former)
  if (opened.some(record => isSealed(service, record)))
    throw new Error(`Records of ${service.tableName} could not be opened`)
  return opened
}

/**
 * Another device may have turned on encryption a moment ago, so the cloud is asked each time before anything is sent in
 * the clear.
 */
async function requireAccountWithoutKeys(context: Session['context']): Promise<void> {
  const { keys, cloud } = context.$deviceService
  if (!(await keys.areOutdated()) && !keys.isLocked && !keys.isEncryptionUnlocked) return
  cloud.fetchConfiguration()
  throw new Error('The account has keys, and nothing is sent in the clear')
}
