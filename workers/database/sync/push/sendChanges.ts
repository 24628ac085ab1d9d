import { groupBy } from 'lodash-es'
import type { CloudRecord, CloudResponse } from '@/shared/bus/requests/cloud'
import { ChangeType } from '@/shared/records'
import { computeBackoff, CONFLICT, isSuccess, NOT_FOUND, reach, StatusGroups } from '../protocol/replies'
import type { Session } from '../protocol/Session'
import type { SyncableService } from '../services/SyncableService'
import type { Sending } from './prepareSendings'

/** How the cloud answered a change in the end. */
export interface Outcome extends Pick<CloudResponse, 'status' | 'date' | 'start'> {
  sending: Sending
  /** What the cloud has added to the record. */
  answer?: Partial<CloudRecord> | null
  /** It was sent before, and the cloud may have taken it then. */
  isRepeated?: boolean
}

/** Bytes. Many proxies let no more than 1 MB through. */
const LARGEST_BATCH = 900_000

type Take = (outcomes: Outcome[]) => void | Promise<void>
type Line = Pick<Session, 'vaultId' | 'signal'>

/** Sends changes of one table. */
export async function sendPrepared(
  session: Line,
  service: SyncableService,
  sendings: Sending[],
  take: Take,
): Promise<void> {
  const requestOf = ({ type, isWhole }: Sending) => (type === ChangeType.DELETE ? 'delete' : isWhole ? 'put' : 'patch')
  for (const ofType of Object.values(groupBy(sendings, requestOf))) {
    await sendChanges(session, service, ofType, take)
  }
}

/** For those that need the same request: together, or each alone where that is refused. */
async function sendChanges(session: Line, service: SyncableService, sendings: Sending[], take: Take): Promise<void> {
  for (const batch of toBatches(sendings)) await sendBatch(session, service, batch, take)
}

function toBatches(sendings: Sending[]): Sending[][] {
  if (sendings.length < 2) return [sendings]
  const batches: Sending[][] = []
  let size = Infinity
  for (const sending of sendings) {
    const added = new TextEncoder().encode(JSON.stringify(sending.body)).length
    if (size + added > LARGEST_BATCH) batches.push([])
    size = batches.at(-1)!.push(sending) === 1 ? added : size + added
  }
  return batches
}

async function sendBatch(
  session: Line,
  { service: cloud, tableName }: SyncableService,
  sendings: Sending[],
  take: Take,
): Promise<void> {
  const { vaultId, signal } = session
  const [first] = sendings
  if (!first) return
  const create = first.isWhole === true
  let isRepeated = false

  if (sendings.length > 1 && first.type !== ChangeType.DELETE && tableName !== 'images') {
    const bodies = sendings.map(({ body }) => body)
    const reply = await reach(create ? cloud.createBatch(bodies, vaultId) : cloud.updateBatch(bodies, vaultId))
    const { status, data, start } = reply
    if (isSuccess(reply))
      return take(sendings.map((sending, index) => ({ sending, status, start, answer: data?.[index] })))
    isRepeated = status !== CONFLICT && status !== NOT_FOUND
    if (isRepeated) await wait(computeBackoff(1), signal)
  }

  function syncLocalChange({ type, key, body, state }: Sending): Promise<CloudResponse> {
    const baseRevision = state.revision ?? (state.lost ? null : undefined)
    const changedAt = typeof state.deletedState === 'string' ? state.deletedState : undefined
    if (type === ChangeType.DELETE) return reach(cloud.delete(key, vaultId, { baseRevision, changedAt }))
    return reach(cloud.save(body, { create }, vaultId))
  }

  for (const sending of sendings) {
    for (let attempt = 1; ; attempt++) {
      signal.throwIfAborted()
      const { status, date, start, data } = await syncLocalChange(sending)
      // A failure of the backend (5xx) can pass, so the change is sent once more.
      const isRetried = StatusGroups.RETRY.includes(status) || (status >= 500 && attempt === 1)
      if (!isRetried) {
        const answer = data as Outcome['answer']
        await take([{ sending, status, date, start, answer, isRepeated: isRepeated || attempt > 1 }])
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
