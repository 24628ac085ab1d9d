import { once } from 'node:events'
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'

export interface StandInRequest {
  method: string
  path: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
  /** Read, where it is JSON or a form. */
  body: unknown
}

export interface StandInAnswer {
  status?: number
  headers?: Record<string, string>
  /** Bytes are sent as they are, anything else as JSON. */
  body?: unknown
}

/** Tells what is wrong with a request or its answer. */
export type Contract = (request: StandInRequest, answer: StandInAnswer) => string[]

/**
 * "cut": the service does what was asked, and the line breaks before its answer. "late": it does that only after
 * whoever asked has given up.
 */
export type Fault = 401 | 403 | 429 | 500 | 'silence' | 'cut' | 'late'

const keys = { client_id: 'client', client_secret: 'secret' }

/** An outside service over real HTTP, with a log, faults that can be switched on, and an OAuth sign-in that agrees. */
export abstract class StandIn {
  url = ''
  /** All but those of the sign-in. */
  readonly requests: StandInRequest[] = []
  /** Where a request or an answer has left the contract. A test expects none. */
  readonly violations: string[] = []
  /** For every request, or for those that the function picks. */
  fault: Fault | ((request: StandInRequest) => Fault | null) | null = null
  /** What the sign-in grants, and what the service takes. */
  accessToken = 'right-token'
  refreshToken = 'refresh-token'
  expiresIn = 3600
  /** Seconds that it asks for when there are too many requests. */
  retryAfter = 1
  /** How far its clock is from that of this machine, in milliseconds. */
  clockOffset = 0

  protected contract: Contract | null = null
  protected allowsBrowsers = true
  /** What a web page may read of an answer's headers. */
  protected exposedHeaders = '*'
  private readonly codes = new Set<string>()
  private readonly server = createServer((request, response) => void this.serve(request, response))

  protected abstract answer(request: StandInRequest): StandInAnswer | Promise<StandInAnswer>

  async start(): Promise<this> {
    await once(this.server.listen(0, '127.0.0.1'), 'listening')
    this.url = `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`
    return this
  }

  get now(): number {
    return Date.now() + this.clockOffset
  }

  stop(): void {
    this.server.close().closeAllConnections()
  }

  /** The backend's settings that lead the sign-in at a provider, such as "JIRA", here. */
  oauthSettings(provider: string): Record<string, string> {
    return {
      [`VELNOR_${provider}_CLIENT_ID`]: keys.client_id,
      [`VELNOR_${provider}_CLIENT_SECRET`]: keys.client_secret,
      [`VELNOR_${provider}_AUTHORIZE_URL`]: `${this.url}/authorize`,
      [`VELNOR_${provider}_TOKEN_URL`]: `${this.url}/token`,
    }
  }

  /** How the service words a fault. */
  protected answerFault(status: number): StandInAnswer {
    return {
      status,
      headers: status === 429 ? { 'retry-after': String(this.retryAfter) } : {},
      body: { message: `Fault ${status}` },
    }
  }

  private async serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    if (this.allowsBrowsers) {
      response.setHeader('Access-Control-Allow-Origin', '*')
      response.setHeader('Access-Control-Allow-Methods', '*')
      response.setHeader('Access-Control-Expose-Headers', this.exposedHeaders)
      response.setHeader('Access-Control-Allow-Headers', incoming.headers['access-control-request-headers'] ?? '')
    }
    if (incoming.method === 'OPTIONS' || incoming.method === 'HEAD') return void response.end()

    const answer = await readRequest(incoming)
      .then(request => this.respond(request, once(response, 'close')))
      .catch((error: unknown): StandInAnswer => {
        if (!incoming.readableAborted) this.violations.push(`The stand-in failed: ${String(error)}`)
        return { status: 500 }
      })
    if (answer === 'cut') return void incoming.socket.destroy()
    if (!answer) return
    const { status = 200, headers, body } = answer
    const date = new Date(this.now).toUTCString()
    response.writeHead(status, { date, 'content-type': 'application/json', ...headers })
    response.end(body instanceof Uint8Array ? body : JSON.stringify(body))
  }

  private async respond(request: StandInRequest, gaveUp: Promise<unknown>): Promise<StandInAnswer | 'cut' | null> {
    if (request.path === '/authorize') return this.authorize(request.query)
    if (request.path === '/token') return this.grant(request.body as Record<string, string>)

    this.requests.push(request)
    const fault = typeof this.fault === 'function' ? this.fault(request) : this.fault
    if (fault === 'late') await gaveUp
    else if (fault && fault !== 'cut') return fault === 'silence' ? null : this.answerFault(fault)
    const answer = await this.answer(request)
    if (fault) return 'cut'
    const problems = this.contract?.(request, answer) ?? []
    this.violations.push(...problems.map(problem => `${request.method} ${request.path}: ${problem}`))
    return answer
  }

  private authorize(query: URLSearchParams): StandInAnswer {
    if (query.get('client_id') !== keys.client_id) return { status: 400 }
    const code = crypto.randomUUID()
    this.codes.add(code)
    const result = new URLSearchParams({ code, state: query.get('state') ?? '' })
    return { status: 302, headers: { location: `${query.get('redirect_uri')}?${result}` } }
  }

  protected grant({ client_secret, code = '', refresh_token }: Record<string, string>): StandInAnswer {
    const isGranted = this.codes.delete(code) || refresh_token === this.refreshToken
    if (client_secret !== keys.client_secret || !isGranted) return { status: 400, body: { error: 'invalid_grant' } }
    return { body: { access_token: this.accessToken, refresh_token: this.refreshToken, expires_in: this.expiresIn } }
  }
}

async function readRequest(incoming: IncomingMessage): Promise<StandInRequest> {
  const { method = 'GET', url = '/', headers } = incoming
  const { pathname: path, searchParams: query } = new URL(url, 'http://stand-in')
  const sent = await text(incoming)
  const type = headers['content-type'] ?? ''
  let body: unknown = sent || undefined
  if (sent && type.includes('json')) body = JSON.parse(sent)
  if (type.includes('urlencoded')) body = Object.fromEntries(new URLSearchParams(sent))
  return { method, path, query, headers, body }
}
