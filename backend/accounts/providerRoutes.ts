import type { FastifyReply } from 'fastify'
import { z } from 'zod'
import { apiRoot, loginProviders, type LoginProvider } from '@/shared/cloud/contract'
import type { Backend } from '../Backend'
import { forAnybody } from '../http/guardRoutes'
import { read, Refusal } from '../http/Refusal'
import { ShortMemory } from '../http/ShortMemory'
import { authorizeAddress, exchangeCode } from '../outside/oauth'
import type { OAuthSettings } from '../settings'
import { sendReturnPage } from '../web/sendReturnPage'
import { providers } from './providers'
import { randomToken } from './Tokens'

/** `ticket` is the application's own. It comes back with the tokens, and the application takes none without it. */
const startShape = z.object({ ticket: z.string().max(100), platform: z.enum(['web', 'desktop', 'mobile']) })
const returnShape = z.object({ state: z.string(), code: z.string().optional() })

/** Signing in with Google, GitHub or Apple, where their keys are set. */
export function providerRoutes(backend: Backend): void {
  const { server, settings } = backend
  server.get(`${apiRoot}/auth/providers`, forAnybody, () => loginProviders.filter(name => settings.oauth[name]))
  for (const name of loginProviders) {
    const keys = settings.oauth[name]
    if (keys) routesOf(backend, name, keys)
  }
}

function routesOf(
  { server, settings, accounts, records, tokens }: Backend,
  name: LoginProvider,
  keys: OAuthSettings,
): void {
  const root = `${apiRoot}/auth/${name}`
  const started = new ShortMemory<z.infer<typeof startShape>>(30 * 60_000)
  const returnAddress = () => `${settings.baseUrl}${root}/callback`

  server.get(`${root}/start`, forAnybody, ({ query }, reply) => {
    const state = randomToken()
    started.set(state, read(startShape, query))
    return reply.redirect(authorizeAddress(keys, { ...providers[name].query, redirect_uri: returnAddress(), state }))
  })

  server.get(`${root}/callback`, forAnybody, ({ query }, reply) => arrive(query, reply))
  if (name === 'apple') {
    // Forms are read here alone: anybody can send them, and very many fields take long.
    server.register((returns, _options, done) => {
      returns.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, (_request, form, done) =>
        done(null, Object.fromEntries(new URLSearchParams(String(form)))),
      )
      returns.post(`${root}/callback`, { ...forAnybody, bodyLimit: 8 * 1024 }, ({ body }, reply) => arrive(body, reply))
      done()
    })
  }

  async function arrive(returned: unknown, reply: FastifyReply): Promise<FastifyReply> {
    const { state, code } = read(returnShape, returned)
    const start = started.take(state)
    if (!start) throw new Refusal(400, 'this sign-in is over; please begin again')

    const result = new URLSearchParams({ ticket: start.ticket, ...(code && (await signIn(code))) }).toString()
    if (start.platform === 'web') return reply.redirect(`${settings.webUrl}/auth/validate?${result}`)
    return sendReturnPage(reply, { action: 'login', method: 'login', result })
  }

  /** Without tokens in the answer, the application tells the person that it did not work. */
  async function signIn(code: string): Promise<Record<string, string>> {
    try {
      const granted = await exchangeCode(keys, code, returnAddress())
      const { email, ...profile } = await providers[name].identify(granted, settings)
      const id = accounts.claim(email.toLowerCase())
      if (profile.name || profile.picture) records.update({ userId: id, vaultId: '' }, 'user', [{ id, ...profile }])
      // A ticket and no lasting token: it goes through addresses, which browsers and proxies write down. The
      // application changes it for a session.
      return { refresh_token: tokens.createTicket('sign-in', id) }
    } catch (error) {
      console.error(`A sign-in with ${name} failed`, error)
      return {}
    }
  }
}
