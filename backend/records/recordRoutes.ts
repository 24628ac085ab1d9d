import { z } from 'zod'
import { apiRoot, lostPath, mostExcepted, type KnownRevisions } from '@/shared/cloud/contract'
import type { Backend } from '../Backend'
import type { Caller } from '../http/guardRoutes'
import { read, Refusal } from '../http/Refusal'
import { partsOfArray, sendParts } from '../http/sendParts'
import { accountKinds, vaultKinds, type Kind } from './kinds'
import type { StoredRecord, Written } from './Records'
import { requireSealed } from './requireSealed'
import { batchShape, largeBody, recordShape, withId } from './shapes'

const revisionsShape = z.array(z.number()).max(mostExcepted + 1)
// Earlier versions name revisions alone.
const seenShape = z
  .object({ revisions: revisionsShape, starts: z.array(z.tuple([z.int(), z.int()])).max(1000) })
  .or(revisionsShape.transform(revisions => ({ revisions, starts: [] })))
const withSince = z.object({ since: z.coerce.number().default(0) })
const withTerms = z.object({
  baseRevision: z.union([z.literal('null').transform(() => null), z.coerce.number()]).optional(),
  unchangedSince: z.coerce.number().optional(),
  lastRevision: z.coerce.number().optional(),
  changedAt: z.string().max(100).optional(),
})

export function recordRoutes(backend: Backend): void {
  const { server, records } = backend
  server.post(lostPath, ({ body }) => {
    const seen = read(seenShape, body)
    const answer: KnownRevisions = {
      lost: records.starts.findLost(seen),
      starts: records.starts.list(),
    }
    return answer
  })
  for (const kind of accountKinds) routesOf(backend, `${apiRoot}/${kind}`, kind)
  for (const kind of Object.values(vaultKinds)) routesOf(backend, `${apiRoot}/:vaultId/${kind}`, kind)
}

/** Two routes: what was written, and what was deleted, since a time of the backend's clock. */
export function listRoutes({ server, records }: Backend, root: string, kind: Kind): void {
  for (const isDeleted of [false, true]) {
    server.get(isDeleted ? `${root}/deletechanges` : root, ({ caller, query }, reply) => {
      const { entries } = records.list(caller, kind, { ...read(withSince, query), isDeleted })
      return sendParts(reply, partsOfArray(entries))
    })
  }
}

function routesOf(backend: Backend, root: string, kind: Kind): void {
  const { server, records, live } = backend
  listRoutes(backend, root, kind)

  server.delete(`${root}/:id`, ({ caller, params, query }) => {
    const written = records.delete(caller, kind, read(withId, params).id, read(withTerms, query))
    live.announce(caller, kind)
    return written
  })

  // Images have routes of their own, by which they come and go with their bytes.
  if (kind === 'images') return

  server.get(`${root}/:id`, ({ caller, params }) => {
    const record = records.find(caller, kind, read(withId, params).id)
    if (!record) throw new Refusal(404, 'unknown record')
    return record
  })

  server.post(root, largeBody, ({ caller, body }) => save(caller, [read(recordShape, body)], true)[0])

  server.put(`${root}/:id`, largeBody, ({ caller, params, body }) => {
    const change = { ...read(recordShape.partial(), body), ...read(withId, params) }
    return save(caller, [change], false)[0]
  })

  server.post(`${root}/batch`, largeBody, ({ caller, body }) => {
    const batch = read(batchShape, body)
    return save(caller, batch.records, batch.create)
  })

  // Earlier versions ask for what they can join a lost record from.
  server.post(`${root}/returned`, () => ({}))

  /** Answers only ids and revisions. The writer has the rest, and after a first upload all of it would come back. */
  function save(caller: Caller, changes: StoredRecord[], create: boolean): Written[] {
    requireSealed(records, caller, changes)
    const written = records[create ? 'create' : 'update'](caller, kind, changes)
    const isNewsToWriter = written.some(({ isSettled }) => isSettled)
    live.announce(isNewsToWriter ? { ...caller, clientId: undefined } : caller, kind)
    return written
  }
}
