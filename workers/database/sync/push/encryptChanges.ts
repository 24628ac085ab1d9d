import { CloudWrapper } from '../protocol/CloudWrapper'
import { demand } from '../protocol/replies'
import type { Session } from '../protocol/Session'
import { isSealed } from '../services/recordFields'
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

  const open: SyncedRecord[] = []
  for (const record of records)
    if (!isSealed(service, record) && !(await service.staysOpen?.(record))) open.push(record)
  const sealed = new Map((await encryption.encryptContentBulk(vaultId, open)).map(record => [record.id, record]))
  return records
    .map(record => sealed.get(record.id) ?? record)
    .map(row => ({ ...row, sealProof: sealProofOf(keys, vaultId, service.tableName, row) }))
}

/**
 * Another device may have turned on encryption a moment ago, so the cloud is asked each time before anything is sent in
 * the clear.
 */
async function requireAccountWithoutKeys(context: Session['context']): Promise<void> {
  const { keys, cloud } = context.$deviceService
  const { data: user } = await demand(new CloudWrapper(context, 'user').retrieve('', ''))
  if (!user?.['privateKeys'] && !keys.isLocked && !keys.isEncryptionUnlocked) return
  cloud.fetchConfiguration()
  throw new Error('The account has keys, and nothing is sent in the clear')
}
