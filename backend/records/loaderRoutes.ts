import { z } from 'zod'
import { apiRoot, mostExcepted } from '@/shared/cloud/contract'
import type { Backend } from '../Backend'
import { read } from '../http/Refusal'
import { vaultKinds } from './kinds'

const root = `${apiRoot}/:vaultId/initialize`
const types = Object.keys(vaultKinds) as (keyof typeof vaultKinds)[]
const requestedShape = z
  .array(
    z.object({
      type: z.enum(types),
      timestamp: z.number(),
      limit: z.int().positive().optional(),
      after: z.int().optional(),
      except: z
        .array(z.tuple([z.int(), z.int()]))
        .max(mostExcepted)
        .optional(),
    }),
  )
  .max(types.length)

/** The changes of several tables of a vault in one answer. */
export function loaderRoutes({ server, records }: Backend): void {
  for (const isDeleted of [false, true]) {
    server.post(isDeleted ? `${root}/deletechanges` : root, ({ caller, body }, reply) => {
      const tables = read(requestedShape, body).map(({ type, timestamp, ...slice }) => {
        const { json, next } = records.list(caller, vaultKinds[type], { since: timestamp, isDeleted, ...slice })
        return `{"type":"${type}",${next ? `"next":${next},` : ''}"entries":${json}}`
      })
      return reply.type('application/json').send(`[${tables.join(',')}]`)
    })
  }
}
