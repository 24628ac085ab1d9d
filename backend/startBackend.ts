import type { AddressInfo } from 'node:net'
import cors from '@fastify/cors'
import fastify, { type FastifyError } from 'fastify'
import { apiRoot, backendFull, clockHeader, startHeader, uploadTime } from '@/shared/cloud/contract'
import { Accounts } from './accounts/Accounts'
import { Guesses } from './accounts/Guesses'
import { Mailer } from './accounts/Mailer'
import { Tokens } from './accounts/Tokens'
import type { Backend } from './Backend'
import { forAnybody, guardRoutes } from './http/guardRoutes'
import { limitHeldAnswers } from './http/heldAnswers'
import { limitHeldBodies } from './http/heldBodies'
import { limitJson } from './http/limitJson'
import { Refusal } from './http/Refusal'
import { LiveSockets } from './live/LiveSockets'
import { Records } from './records/Records'
import { largeBody } from './records/shapes'
import { routes } from './routes'
import type { Settings } from './settings'
import { Publications } from './sharing/Publications'
import { readSecret } from './storage/readSecret'
import { SecretBox } from './storage/SecretBox'
import { Storage } from './storage/Storage'

interface RunningBackend {
  /** The address at which it listens. */
  address: string
  close(): Promise<void>
}

const longestSilence = 60_000

export async function startBackend(settings: Settings, pages: Backend['pages']): Promise<RunningBackend> {
  const backend = createBackend(settings, pages)
  const { server, live, storage } = backend
  await server.register(cors, {
    // Pages of any origin may ask, since no cookie speaks for the person: each can do only what its token allows.
    origin: '*',
    methods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
    exposedHeaders: '*',
    maxAge: 7200,
  })
  shapeAnswers(backend)
  guardRoutes(backend)
  server.get(`${apiRoot}/health`, forAnybody, () => ({}))
  for (const addRoutes of routes) addRoutes(backend)

  await server.listen({ host: settings.host, port: settings.port })
  const host = ['0.0.0.0', '::', '::1'].includes(settings.host) ? 'localhost' : settings.host
  const address = `http://${host}:${(server.server.address() as AddressInfo).port}`
  settings.baseUrl ||= address
  settings.webUrl ||= settings.baseUrl

  return {
    address,
    async close() {
      live.close()
      await server.close()
      storage.close()
    },
  }
}

function createBackend(settings: Settings, pages: Backend['pages']): Backend {
  const server = fastify({
    bodyLimit: 256 * 1024,
    trustProxy: settings.trustedProxies || false,
    forceCloseConnections: true,
    requestTimeout: uploadTime(largeBody.bodyLimit),
    http: { headersTimeout: 30_000 },
    routerOptions: { ignoreTrailingSlash: true, maxParamLength: 1500 },
  })
  const storage = new Storage(settings.data)
  const tokens = new Tokens(storage, settings)
  const publications = new Publications(storage, tokens)
  const records = new Records(storage, new SecretBox(readSecret(settings), 'integrations'), publications)
  publications.catchUp(records)
  records.deletedPictures.eraseAll()
  const live = new LiveSockets(server.server, tokens, records)
  const accounts = new Accounts({ storage, records, tokens, live })
  return {
    server,
    settings,
    storage,
    records,
    publications,
    tokens,
    live,
    accounts,
    guesses: new Guesses(),
    mailer: new Mailer(settings),
    pages,
  }
}

function shapeAnswers({ server, settings, records }: Backend): void {
  let hasWarned = Boolean(settings.trustedProxies)
  server.addHook('onRequest', ({ headers, raw }, reply, done) => {
    // This counts until the whole request is here. Otherwise half a request would stay open for good.
    raw.socket.setTimeout(longestSilence)
    if (!hasWarned && headers['x-forwarded-for']) {
      hasWarned = true
      console.warn(
        'velnor: requests come through a proxy, and VELNOR_TRUSTED_PROXIES does not name it. ' +
          'All who come through it count as one caller, and can lock each other out.',
      )
    }
    reply.headers({
      [clockHeader]: records.now(),
      [startHeader]: records.start,
      'Cache-Control': 'no-store',
      'Referrer-Policy': 'no-referrer',
      'X-Content-Type-Options': 'nosniff',
    })
    done()
  })
  limitHeldAnswers(server)
  limitHeldBodies(server)
  limitJson(server)
  server.addHook('preValidation', ({ raw }, _reply, done) => {
    raw.socket.setTimeout(0)
    done()
  })
  server.setErrorHandler((error: FastifyError, { method, routeOptions }, reply) => {
    const status = error.statusCode ?? (isNestedTooDeep(error) ? 400 : 500)
    if (status < 500 || error instanceof Refusal) return reply.code(status).send({ error: error.message })
    if (isDiskFull(error)) return reply.code(backendFull).send({ error: 'the disk of the backend is full' })
    // The name of the route is logged and not the address, which may hold a token.
    console.error(`${method} ${routeOptions.url} failed`, error)
    return reply.code(500).send({ error: 'internal error' })
  })
}

function isDiskFull({ code }: FastifyError): boolean {
  return code === 'SQLITE_FULL' || code === 'ENOSPC'
}

/** JSON that is nested very deeply can be read, but not written again. */
function isNestedTooDeep(error: Error): boolean {
  return error instanceof RangeError && error.message.includes('call stack')
}
