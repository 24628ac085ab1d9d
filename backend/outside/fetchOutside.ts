import { lookup } from 'node:dns/promises'
import { request as httpRequest, type IncomingHttpHeaders, type IncomingMessage } from 'node:http'
import { request as httpsRequest } from 'node:https'
import { BlockList } from 'node:net'
import { isHttpAddress } from '@/shared/addresses'
import { Refusal } from '../http/Refusal'
import type { Settings } from '../settings'

export interface OutsideRequest {
  method?: string
  headers?: Record<string, string>
  body?: string | Buffer
}

export interface OutsideAnswer<Body = Buffer> {
  status: number
  headers: IncomingHttpHeaders
  body: Body
}

const largestAnswer = 32 * 1024 * 1024
const mostBeingRead = 8 * largestAnswer
const mostRedirects = 5
const longestWait = 30_000

/**
 * Bytes of foreign answers that stand in memory for all callers together. Strangers may ask for pictures too, as often
 * as they like.
 */
let beingRead = 0

const privateAddresses = new BlockList()
for (const range of [
  ...['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12'],
  ...['192.0.0.0/24', '192.168.0.0/16', '198.18.0.0/15', '224.0.0.0/3'],
  ...['::/96', '64:ff9b::/96', '2002::/16', 'fc00::/7', 'fe80::/9', 'ff00::/8'],
]) {
  const [network, prefix] = range.split('/')
  privateAddresses.addSubnet(network!, Number(prefix), range.includes(':') ? 'ipv6' : 'ipv4')
}

/**
 * Fetches an address that a user has chosen, but never one in the backend's own network. That also holds for an address
 * to which another server redirects.
 */
export async function fetchOutside(
  settings: Pick<Settings, 'allowsPrivateAddresses'>,
  address: string,
  request: OutsideRequest = {},
): Promise<OutsideAnswer> {
  const answer = await open(settings, address, request, AbortSignal.timeout(longestWait))
  return { ...answer, body: await readAll(answer.body) }
}

/** Like `fetchOutside`, for what is too large for the memory, such as a film. Answers when the body begins to come. */
export function streamOutside(
  settings: Pick<Settings, 'allowsPrivateAddresses'>,
  address: string,
  request: OutsideRequest = {},
): Promise<OutsideAnswer<IncomingMessage>> {
  const waiting = new AbortController()
  const timer = setTimeout(() => waiting.abort(), longestWait)
  return open(settings, address, request, waiting.signal).finally(() => clearTimeout(timer))
}

async function open(
  settings: Pick<Settings, 'allowsPrivateAddresses'>,
  address: string,
  request: OutsideRequest,
  signal: AbortSignal,
): Promise<OutsideAnswer<IncomingMessage>> {
  try {
    for (let redirects = 0; redirects <= mostRedirects; redirects++) {
      if (!isHttpAddress(address)) throw new Refusal(400, 'not a web address')
      const url: URL = new URL(address)
      const response = await send(url, request, settings.allowsPrivateAddresses, signal)
      const { statusCode: status = 502, headers } = response
      if (status < 300 || status > 399 || !headers.location) return { status, headers, body: response }

      response.destroy()
      const next = new URL(headers.location, url)
      // The headers, such as one with a token, were meant for the first server only.
      const { Range } = request.headers ?? {}
      if (next.origin !== url.origin) request = Range ? { headers: { Range } } : {}
      address = next.href
    }
    throw new Refusal(502, 'too many redirects')
  } catch (error) {
    // Whoever asked learns that the other side may still do it.
    return refuse(signal.aborted ? new Refusal(504, 'the address does not answer in time') : error)
  }
}

function refuse(error: unknown): never {
  throw error instanceof Refusal ? error : new Refusal(502, 'the address does not answer')
}

async function send(
  url: URL,
  { method, headers, body }: OutsideRequest,
  allowsPrivate: boolean,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  const addresses = await lookup(url.hostname.replace(/^\[|\]$/g, ''), { all: true })
  const isPrivate = addresses.some(({ address, family }) =>
    privateAddresses.check(address, family === 6 ? 'ipv6' : 'ipv4'),
  )
  if (isPrivate && !allowsPrivate) throw new Refusal(403, 'private addresses are not allowed')

  const start = url.protocol === 'https:' ? httpsRequest : httpRequest
  return new Promise((resolve, reject) => {
    const options = { method, headers: { 'User-Agent': 'velnor', ...headers }, signal, autoSelectFamily: true }
    // The addresses that were checked are the ones to call: a second look-up could tell others.
    start(url, { ...options, lookup: (_name, _options, answer) => answer(null, addresses) }, resolve)
      .on('error', reject)
      .end(body)
  })
}

/** Yields the body in parts. Fails when it is larger than anything that we show or read, and when no more comes. */
async function* takeParts(response: IncomingMessage): AsyncGenerator<Buffer> {
  response.setTimeout(longestWait, () => response.destroy())
  let size = 0
  for await (const chunk of response as AsyncIterable<Buffer>) {
    if ((size += chunk.length) > largestAnswer) throw new Refusal(502, 'the answer is too large')
    yield chunk
  }
}

async function readAll(response: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  try {
    for await (const chunk of takeParts(response)) {
      size += chunk.length
      if ((beingRead += chunk.length) > mostBeingRead) throw new Refusal(503, 'too many large answers are on their way')
      chunks.push(chunk)
    }
  } catch (error) {
    return refuse(error)
  } finally {
    beingRead -= size
  }
  return Buffer.concat(chunks)
}
