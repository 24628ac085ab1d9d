import { backendFull, tooLarge } from '@/shared/cloud/contract'
import { ChangeType } from '@/shared/records'
import { quietly } from '../../sharing/quietly'
import { timeOf } from '../../base/Fields'
import { recordKey } from '../changeSets/readChangesSince'
import { CLOUD_STATES, storeCloudStates, writeCloudStates, type CloudState } from '../protocol/cloudStates'
import { CONFLICT, isFromBackend, isSuccess, NOT_FOUND } from '../protocol/replies'
import type { Session } from '../protocol/Session'
import { noteOwnRevision, noteWritten } from '../protocol/SyncContext'
import type { SyncableService } from '../services/SyncableService'
import { refuseForSize } from './refuseForSize'
import type { Outcome } from './sendChanges'

/** Notes how the cloud answered. A refused change is noted as owed, so that later changes can be sent. */
export async function noteOutcomes(session: Session, service: SyncableService, outcomes: Outcome[]): Promise<void> {
  const { database, syncContext, applyIncoming } = session
  const { tableName: table } = service
  const states = outcomes.map(stateAfter)
  const taken = outcomes.filter(isSuccess)
  await noteWritten(syncContext, taken.at(-1)?.start ?? 0)

  const addressed = taken.flatMap(({ sending: { key, obj, data, body }, answer }) => {
    const mods = { remoteUri: answer?.['remoteUri'], hasSealedBytes: body['hasSealedBytes'] }
    // The cloud has lost the bytes, and the disk with the file is away. They are sent when it is back (`sendLateBytes`).
    const isLate = answer?.['remoteUri'] === null && obj?.['isOnDisk']
    return data || isLate ? { type: ChangeType.UPDATE, table, key, mods } : []
  })
  if (addressed.length === 0) await storeCloudStates(database, states)
  else {
    await applyIncoming(addressed, {
      tables: [CLOUD_STATES],
      write: transaction => writeCloudStates(transaction, states),
    })
  }

  for (const { sending, answer } of taken) {
    const revision = answer?.['revision']
    if (typeof revision === 'number') noteOwnRevision(syncContext, table, revision)
    syncContext.lastSyncTimestamp[table] = Math.max(Date.now(), timeOf(sending.obj?.updatedAt))
    // As long as it says that it is published, it is not sealed.
    if (answer?.['isUnpublished'])
      await service.indexedDB.save(session.vaultId, { id: sending.key, sharingUuid: null }, quietly)
    await service.onComplete?.(sending).catch((error: unknown) => {
      console.error(`What follows the sending of ${table}/${sending.key} failed`, error)
    })
  }
  for (const outcome of outcomes) {
    const { sending } = outcome
    if (isTooLarge(outcome)) await refuseForSize(session, service, sending, sending.state)
    else if (!isSuccess(outcome) && !isOutdated(outcome)) giveUp(session, outcome.sending.state, outcome.status)
  }
}

const reasons = new Map([
  [tooLarge, ': something on the way to the cloud, such as a proxy, refuses its size'],
  [backendFull, ': the disk of the server is full'],
])

/** Sets a change aside. It is sent again when the record changes, or by the next connection. */
export function giveUp({ context, givenUp }: Session, state: CloudState, status: number): void {
  const error = new Error(`The cloud answered ${status} to the change of ${recordKey(state)}`)
  console.error(error)
  context.emit('crashReport', 'trackError', error)
  const message = `A change could not be synced${reasons.get(status) ?? ''}. It is kept on this device and sent again later.`
  if (givenUp.size === 0) context.emit('toast', 'message', { message })
  givenUp.add(recordKey(state))
}

/** Only the backend knows that: whoever runs a proxy in front of it may raise its limit. */
function isTooLarge(outcome: Outcome): boolean {
  return outcome.status === tooLarge && isFromBackend(outcome)
}

/** Another device has changed the row first. The change is sent again after a pull. */
function isOutdated({ sending, status }: Outcome): boolean {
  return status === CONFLICT || (status === NOT_FOUND && sending.type === ChangeType.UPDATE)
}

/** What this device knows of the row from now on. */
export function stateAfter(outcome: Outcome): CloudState {
  const { sending, status, answer } = outcome
  const { type, state, formerlySent, fields, body } = sending
  if (!isSuccess(outcome)) {
    const isUnknownThere = status === NOT_FOUND && type === ChangeType.UPDATE
    // Others may have written the same, but not because of this.
    const isRefused = status === CONFLICT && !outcome.isRepeated && state.row
    const known = { ...state, ...(isUnknownThere && { revision: null }), ...(isRefused && { sentRow: formerlySent }) }
    return { ...known, owed: fields, isTooLarge: isTooLarge(outcome) }
  }
  const isGone = type === ChangeType.DELETE
  const revision = isGone ? null : Number(answer?.['revision'])
  const rows = { row: isGone ? undefined : state.sentRow, sentRow: undefined, hasJoinedDay: undefined, lost: undefined }
  return { ...state, ...rows, revision, isSealed: 'sealProof' in body, owed: undefined, isTooLarge: false }
}
