import type { FastifyInstance } from 'fastify'
import { largeBody } from '../records/shapes'
import { Refusal } from './Refusal'

/** Many times the largest body, since devices send a few pictures of some megabytes side by side. */
const mostOfAccount = 16 * largeBody.bodyLimit

/**
 * A body stays in memory until all of it has come. Whoever begins many and ends none would fill the memory that all
 * share, so the bodies that an account sends at the same time have a limit.
 */
export function limitHeldBodies(server: FastifyInstance): void {
  const announced = new Map<string, number>()

  server.addHook('preParsing', ({ caller, headers }, { raw }, _body, done) => {
    const size = headers['transfer-encoding'] ? largeBody.bodyLimit : Number(headers['content-length'] ?? 0)
    if (!caller || !size) return done()

    const { userId } = caller
    const before = announced.get(userId) ?? 0
    if (before + size > mostOfAccount) return done(new Refusal(503, 'too much is on its way from this account'))
    announced.set(userId, before + size)
    raw.once('close', () => {
      const rest = announced.get(userId)! - size
      if (rest > 0) announced.set(userId, rest)
      else announced.delete(userId)
    })
    done()
  })
}
