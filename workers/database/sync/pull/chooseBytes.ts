import { pick } from 'lodash-es'
import { isLaterStamp } from '../../repositories/images/dataStamp'
import { differingFields } from '../services/recordFields'
import type { SyncedRecord } from '../services/SyncableService'
import type { Arrival, Held, Pull } from './Arrival'
import type { OpenedRow } from './decryptIncomingData'

/** These tell of the bytes, and come from where the bytes do. */
const fieldsOfBytes = ['dataStamp', 'hasSealedBytes', 'remoteUri']

const stampOf = (image: SyncedRecord) => image['dataStamp'] as string | undefined

/**
 * Of an image that was lost when a backup was put back, the latest bytes count that a device still has. One that has only
 * heard of later bytes takes those of the cloud: perhaps nobody has the others any more.
 */
export async function chooseBytes(
  { context, vaultId }: Pull,
  held: Held,
  arrival: Arrival,
  row: OpenedRow | null,
): Promise<Arrival> {
  const { stored, state } = held
  const { record } = arrival
  if (!stored || !record || !row) return arrival
  const isInCloud = Boolean(row.opened['remoteUri'])
  // Whoever has sent a lost image without its bytes may have been faster than the device that made it.
  if (isInCloud && !state.lost) return arrival

  const isLatest = !isInCloud || isLaterStamp(stampOf(stored), stampOf(row.opened))
  const isSent = isLatest && (await context.$deviceService.Images.bytes.areHere(vaultId, stored))
  const source = isSent || !isInCloud ? stored : row.opened
  const ofBytes = Object.fromEntries(fieldsOfBytes.map(field => [field, source[field]]))
  const others = (arrival.state.owed ?? []).filter(field => !fieldsOfBytes.includes(field))
  const owed = isSent ? [...others, 'dataStamp'] : others
  const isAsChosen = differingFields(pick(record, fieldsOfBytes), ofBytes).length === 0
  return {
    ...arrival,
    record: isAsChosen ? record : { ...record, ...ofBytes },
    // Somebody else may write in the row before the bytes are there.
    state: { ...arrival.state, owed, lost: owed.length > 0 ? state.lost : undefined },
  }
}
