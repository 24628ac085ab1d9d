import type { CloudState } from '../protocol/cloudStates'
import { filterOutProperties, isSealed, openRecords } from '../services/recordFields'
import { sealProofOf } from '../services/sealProof'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Pull } from './Arrival'

export interface OpenedRow {
  sealed: SyncedRecord
  opened: SyncedRecord
  /** It was written by a device that has the account's keys. */
  isProved: boolean
  /** The field that this device has changed, since the row lay in a folder that was merged into another one. */
  movedBy?: string
}

/** One for each row; null for one that the backend has changed or damaged, which is reported. */
export async function decryptIncomingData(
  { context, vaultId }: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  states: Map<string, CloudState>,
): Promise<(OpenedRow | null)[]> {
  const { keys } = context.$deviceService
  const { tableName } = service
  const { unlocked } = keys
  if (vaultId && !unlocked && rows.some(row => row['sealProof'])) {
    // The rows have arrived before the account's keys. They must not be skipped, since a pull never brings them again.
    throw new Error(`Vault ${vaultId} has sealed rows, and the keys are not here`)
  }

  function isGenuine(row: SyncedRecord): boolean {
    if (!vaultId) return true
    if (unlocked && row['sealProof']) return row['sealProof'] === sealProofOf(unlocked, vaultId, tableName, row)
    // A row in the clear is from before the account had keys, unless this device has seen it encrypted.
    return !isSealed(service, row) && !row['hasSealedBytes'] && !states.get(row.id)?.isSealed
  }

  const travelled = rows.map(row => ({ ...filterOutProperties(service, row), ...(vaultId && { vaultId }) }))
  const results = (await openRecords(service, vaultId, travelled)).map((opened, index) => {
    const row = rows[index]!
    const isGood = isGenuine(row) && !isSealed(service, opened)
    return isGood ? { sealed: travelled[index]!, opened, isProved: Boolean(row['sealProof']) } : null
  })

  if (unlocked && rows.some((row, index) => !results[index] && row['sealProof']) && (await keys.areOutdated())) {
    throw new Error(`Vault ${vaultId} has rows that are sealed with other keys than those that are here`)
  }

  // A backup can be from before the account had keys.
  const refused = rows.flatMap(({ id }, index) => (results[index] || states.get(id)?.lost ? [] : id))
  if (refused.length > 0) {
    const error = new Error(`Rows of ${tableName} were changed or damaged in the cloud: ${refused.join(', ')}`)
    const message = 'Damaged data from the cloud was refused. What is on this device stays as it is.'
    console.error(error)
    context.emit('crashReport', 'trackError', error)
    context.emit('toast', 'message', { message })
  }
  return results
}
