import type { CloudResponse } from '../bus/requests/cloud'
import type { RuntimeConfig } from '../config'
import { apiRoot, clockHeader, largestBody, startHeader, tooLarge, uploadTime, versionHeader } from './contract'
import { fetchWhileAlive } from './fetchWhileAlive'

/** The signed-in user's access token. */
export interface TokenSource {
  current(): Promise<string | null>
  /** Another one in place of one that the backend refused; null when there is none to be had. */
  renew(refused: string): Promise<string | null>
}

export interface CloudRequest {
  query?: Record<string, string | number | null | undefined>
  /** A form is sent as it is, anything else as JSON. */
  body?: unknown
  /** In place of the signed-in user's; null for none at all. */
  token?: string | null
  /** How the body of a good answer is read. */
  read?: 'json' | 'text' | 'bytes' | 'blob'
  /** Until the answer begins. */
  timeout?: number
}

export const isAccepted = ({ status }: Pick<CloudResponse, 'status'>): boolean => status >= 200 && status < 300

/** Whether the other side may have done what was asked, since it gave no answer, or only that something broke. */
export const isInDoubt = ({ status }: Pick<CloudResponse, 'status'>): boolean => status === -1 || status >= 500

/** Bytes. Less is let through by every proxy. */
const SMALL = 500_000

/** Requests to the backend. They never fail: what did not get through has the status -1. */
export class CloudHttp {
  constructor(
    private readonly config: Pick<RuntimeConfig, 'baseUrl'> & Partial<Pick<RuntimeConfig, 'version'>>,
    readonly tokens: TokenSource,
  ) {}

  async request<Data = unknown>(
    method: string,
    path: string,
    request: CloudRequest = {},
  ): Promise<CloudResponse<Data>> {
    if (!this.config.baseUrl) return { status: -1, statusText: 'ERR_NO_BACKEND', data: null }
    try {
      if (request.token !== undefined) return await this.send(method, path, request, request.token)

      const token = await this.tokens.current()
      const response = await this.send<Data>(method, path, request, token)
      const renewed = response.status === 401 && token && (await this.tokens.renew(token))
      return renewed ? await this.send(method, path, request, renewed) : response
    } catch (error) {
      const isLate = error instanceof Error && error.name === 'TimeoutError'
      // A proxy that finds an upload too large hangs up, or answers what a browser may not read.
      if (!isLate && sizeOf(request.body) > SMALL && isAccepted(await this.askHealth()))
        return { status: tooLarge, statusText: 'ERR_REFUSED_ON_THE_WAY', data: null }
      return { status: -1, statusText: isLate ? 'ETIMEDOUT' : 'ERR_NETWORK', data: null }
    }
  }

  askHealth(): Promise<CloudResponse> {
    return this.request('GET', `${apiRoot}/health`, { token: null, timeout: 4000 })
  }

  private async send<Data>(
    method: string,
    path: string,
    { query = {}, body, read = 'json', timeout }: CloudRequest,
    token: string | null,
  ): Promise<CloudResponse<Data>> {
    const address = new URL(this.config.baseUrl + path)
    for (const [name, value] of Object.entries(query)) {
      if (value !== undefined) address.searchParams.set(name, String(value))
    }
    const headers: Record<string, string> = token ? { Authorization: `Bearer ${token}` } : {}
    if (this.config.version) headers[versionHeader] = this.config.version
    const sent = body === undefined || body instanceof FormData ? body : new TextEncoder().encode(JSON.stringify(body))
    const size = sent instanceof Uint8Array ? sent.length : 0
    // The backend would hang up, mostly before its answer is read. So this is what it would say.
    if (size > largestBody) return { status: tooLarge, statusText: 'ERR_TOO_LARGE', date: Date.now(), data: null }
    if (size > 0) headers['Content-Type'] = 'application/json'
    // A browser can keep a proxy's refusal for good. Only bytes that a stamp names are worth keeping. With the option `cache`
    // in place of this header, it would send two requests each time.
    if (method === 'GET' && !query['dataStamp']) headers['Cache-Control'] = 'no-cache'

    // The backend sends nobody elsewhere. A browser that followed would ask for something in place of storing it.
    const request = { method, headers, body: sent, redirect: 'error', timeout: timeout ?? uploadTime(size) } as const
    const response = await fetchWhileAlive(address, request, uploadTime(0))
    const { status, statusText } = response
    const [date, start] = [clockHeader, startHeader].map(name => Number(response.headers.get(name)) || undefined)
    const data = (await readBody(response, read)) as Data
    // A hotel's network, or a proxy that does not know the name, says "200 OK" to everything, and has stored nothing.
    if (response.ok && !date) throw new Error('Something else has answered in place of the backend')
    return { status, statusText, date, start, data }
  }
}

function sizeOf(body: unknown): number {
  if (!(body instanceof FormData)) return JSON.stringify(body)?.length ?? 0
  return [...body.values()].reduce((sum, part) => sum + (typeof part === 'string' ? part.length : part.size), 0)
}

async function readBody(response: Response, read: CloudRequest['read']): Promise<unknown> {
  if (response.ok && read === 'bytes') return new Uint8Array(await response.arrayBuffer())
  if (response.ok && read === 'blob') return response.blob()
  const text = await response.text()
  if (response.ok && read === 'text') return text
  try {
    return text ? JSON.parse(text) : null
  } catch (error) {
    if (response.ok) throw error
    return text
  }
}
