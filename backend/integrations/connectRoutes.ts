import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { apiRoot } from '@/shared/cloud/contract'
import type { Backend } from '../Backend'
import { forAnybody } from '../http/guardRoutes'
import { read, Refusal } from '../http/Refusal'
import { ShortMemory } from '../http/ShortMemory'
import { authorizeAddress, exchangeCode, renewTokens } from '../outside/oauth'
import type { Scope } from '../records/Records'
import { connectable } from './connectable'

const returnShape = z.object({ state: z.string().default(''), code: z.string().optional() })

/** Connecting an account at a service to a vault. */
export function connectRoutes(backend: Backend): void {
  for (const kind of Object.keys(connectable)) routesOf(backend, kind)

  backend.server.post(`${apiRoot}/:vaultId/integrations/jira/token`, async ({ body }) => {
    const keys = backend.settings.oauth.jira
    if (!keys) throw new Refusal(501, 'Jira is not set up')
    return renewTokens(keys, read(z.object({ token: z.string() }), body).token)
  })
}

function routesOf(backend: Backend, kind: string): void {
  const { server, settings } = backend
  const service = connectable[kind]!
  const keys = settings.oauth[service.provider]
  const started = new ShortMemory<Scope>(30 * 60_000)
  const callback = `${apiRoot}/integrations/${kind}/callback`
  const returnAddress = () => settings.baseUrl + callback
  // Never a page that the caller names: it would be given the tokens.
  const pageAddress = (page: string, query: Record<string, string>) =>
    `${settings.baseUrl}/integrations/${page}?${new URLSearchParams(query)}`

  const openedByBrowser = { config: { takesTokenInQuery: true } }
  server.get(`${apiRoot}/:vaultId/integrations/${kind}/authorize`, openedByBrowser, ({ caller }, reply) => {
    if (!keys) return reply.redirect(pageAddress('error', { type: kind, reason: 'keys' }))
    const state = `${randomUUID()}_${caller.vaultId}`
    started.set(state, { userId: caller.userId, vaultId: caller.vaultId })
    return reply.redirect(authorizeAddress(keys, { ...service.query, redirect_uri: returnAddress(), state }))
  })

  server.get(callback, forAnybody, async ({ query }, reply) => {
    const { state, code } = read(returnShape, query)
    const scope = started.take(state)
    try {
      if (keys && scope && code) {
        const tokens = await exchangeCode(keys, code, returnAddress())
        return reply.redirect(pageAddress(...(await service.finish({ tokens, state, scope }, backend))))
      }
    } catch (error) {
      console.error(`Connecting ${kind} failed`, error)
    }
    return reply.redirect(pageAddress('error', { type: kind }))
  })
}
