import { z } from 'zod'
import { apiRoot, mostExcepted } from '@/shared/cloud/contract'
import type { Backend } from '../Backend'
import { read } from '../http/Refusal'
import { partsOfArray, sendParts } from '../http/sendParts'
import { vaultKinds } from './kinds'
import type { List } from './Records'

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
  .refine(tables => new Set(tables.map(({ type }) => type)).size === tables.length, 'a type is named twice')

/**
 * Answers what has changed in several tables of a vault, all as they are when the answer begins. Those after one that is cut
 * are empty, since they may refer to its other rows.
 */
export function loaderRoutes({ server, records }: Backend): void {
  for (const isDeleted of [false, true]) {
    server.post(isDeleted ? `${root}/deletechanges` : root, ({ caller, body }, reply) => {
      let isCut = false
      const tables = read(requestedShape, body).map(({ type, timestamp, ...slice }) => {
        if (isCut) return { type, entries: [] }
        const list = records.list(caller, vaultKinds[type], { since: timestamp, isDeleted, ...slice })
        isCut = list.next !== undefined
        return { type, ...list }
      })
      return sendParts(reply, partsOf(tables))
    })
  }
}

function* partsOf(tables: (List & { type: string })[]): Generator<string> {
  for (const [index, { type, next, entries }] of tables.entries()) {
    yield `${index === 0 ? '[' : ','}{"type":"${type}",${next ? `"next":${next},` : ''}"entries":`
    yield* partsOfArray(entries)
    yield '}'
  }
  yield tables.length === 0 ? '[]' : ']'
}
