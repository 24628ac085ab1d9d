import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { apiRoot, connectionTicketPath } from '@/shared/cloud/contract'
import { randomToken } from '../accounts/Tokens'
import type { Backend } from '../Backend'
import { forAnybody } from '../http/guardRoutes'
import { read, Refusal } from '../http/Refusal'
import { ShortMemory } from '../http/ShortMemory'
import { authorizeAddress, exchangeCode, renewTokens } from '../outside/oauth'
import type { Scope } from '../records/Records'
import { connectable, type Granted } from './connectable'
import { sendFinished } from './returnPageRoutes'

const returnShape = z.object({ state: z.string().default(''), code: z.string().optional() })

/** Connects an account at another service, such as Google Calendar, to a vault. */
export function connectRoutes(backend: Backend): void {
  for (const kind of Object.keys(connectable)) routesOf(backend, kind)

  backend.server.post(connectionTicketPath, ({ caller }) => ({
    ticket: backend.tokens.createTicket('connection', caller.userId),
  }))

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
  const waiting = new ShortMemory<Granted>(10 * 60_000)
  const callback = `${apiRoot}/integrations/${kind}/callback`
  const returnAddress = () => settings.baseUrl + callback
  // The person is always led to a page of ours. One that the caller could name would be given the tokens.
  const pageAddress = (page: string, query: Record<string, string>) =>
    `${settings.baseUrl}/integrations/${page}?${new URLSearchParams(query)}`

  // Versions of the application before the tickets come with the access token itself.
  const openedByBrowser = { config: { takesTokenInQuery: true, takesConnectionTicket: true } }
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
        const granted = { tokens, state, scope, ticket: randomToken() }
        if (service.connect) waiting.set(granted.ticket, granted)
        const [page, values] = service.finish(granted, backend)
        return sendFinished(backend, reply, page, values)
      }
    } catch (error) {
      console.error(`Connecting ${kind} failed`, error)
    }
    return reply.redirect(pageAddress('error', { type: kind }))
  })

  const { connect } = service
  if (!connect) return
  // A person can be lured into signing in by a link that somebody else has made for their own vault. So the ticket goes
  // to the application of the person who signs in, and is taken only from the account that began.
  server.post(`${apiRoot}/:vaultId/integrations/${kind}/connect`, async ({ body, caller }) => {
    const { scope, tokens } = waiting.get(read(z.object({ ticket: z.string() }), body).ticket) ?? {}
    const isOfCaller = scope?.userId === caller.userId && scope.vaultId === caller.vaultId
    if (!scope || !tokens || !isOfCaller) throw new Refusal(403, 'this sign-in was begun elsewhere')
    await connect(backend, scope, tokens)
    return {}
  })
}
