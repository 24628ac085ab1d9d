import type { CloudRecord, CloudResponse } from '@/shared/bus/requests/cloud'
import { ChangeType } from '@/shared/records'
import { computeBackoff, CONFLICT, isSuccess, NOT_FOUND, reach, StatusGroups } from '../protocol/replies'
import type { Session } from '../protocol/Session'
import type { SyncableService } from '../services/SyncableService'
import type { Sending } from './prepareSendings'

/** How the cloud answered a change in the end. */
export interface Outcome {
  sending: Sending
  status: number
  /** What the cloud has added to the record. */
  answer?: Partial<CloudRecord> | null
}

/** Sends changes of one table that need the same request: together, or each alone where that is refused. */
export async function sendChanges(
  session: Session,
  { service: cloud, tableName }: SyncableService,
  sendings: Sending[],
  take: (outcomes: Outcome[]) => Promise<void>,
): Promise<void> {
  const { vaultId, signal } = session
  const [first] = sendings
  if (!first) return
  const create = first.isWhole === true

  if (sendings.length > 1 && first.type !== ChangeType.DELETE && tableName !== 'images') {
    const bodies = sendings.map(({ body }) => body)
    const reply = await reach(create ? cloud.createBatch(bodies, vaultId) : cloud.updateBatch(bodies, vaultId))
    const { status, data } = reply
    if (isSuccess(reply)) return take(sendings.map((sending, index) => ({ sending, status, answer: data?.[index] })))
    if (status !== CONFLICT && status !== NOT_FOUND) await wait(computeBackoff(1), signal)
  }

  function syncLocalChange({ type, key, body, state }: Sending): Promise<CloudResponse> {
    if (type === ChangeType.DELETE) return reach(cloud.delete(key, vaultId, state.revision ?? undefined))
    return reach(cloud.save(body, { create }, vaultId))
  }

  for (const sending of sendings) {
    for (let attempt = 1; ; attempt++) {
      signal.throwIfAborted()
      const { status, data } = await syncLocalChange(sending)
      // A failure of the backend (5xx) can pass, so the change is sent once more.
      const isRetried = StatusGroups.RETRY.includes(status) || (status >= 500 && attempt === 1)
      if (!isRetried) {
        await take([{ sending, status, answer: data as Outcome['answer'] }])
        break
      }
      await wait(computeBackoff(attempt), signal)
    }
  }
}

/** Ends early with the connection. */
function wait(delay: number, signal: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    const end = () => {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, delay)
    signal.addEventListener('abort', end)
  })
}
