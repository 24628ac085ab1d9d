import { isHttpAddress } from '../addresses'
import { failedAnswer, outsideLimits, type OutsideAnswer, type OutsideRequest } from './OutsideRequest'

/** Never throws, and never waits or reads for ever. A redirect to another origin goes without "authorization". */
export async function fetchWithinLimits(request: OutsideRequest): Promise<OutsideAnswer> {
  const { url, method, headers, body, maxBytes = outsideLimits.maxBytes, timeout = outsideLimits.timeout } = request
  if (!isHttpAddress(url)) return failedAnswer('address')

  const signal = AbortSignal.timeout(timeout)
  try {
    const response = await fetch(url, { method, headers, body, signal, credentials: 'omit' })
    const bytes = await readAtMost(response, maxBytes)
    if (!bytes) return failedAnswer('too large')
    const answered: Record<string, string> = {}
    response.headers.forEach((value, name) => (answered[name] = value))
    return { status: response.status, statusText: response.statusText, headers: answered, body: bytes }
  } catch {
    // The error would quote the address, which may hold a secret.
    return failedAnswer(signal.aborted ? 'timeout' : 'unreachable')
  }
}

async function readAtMost({ body }: Response, maxBytes: number): Promise<Uint8Array | null> {
  if (!body) return new Uint8Array()
  const reader = body.getReader()
  const chunks: Uint8Array<ArrayBuffer>[] = []
  let length = 0
  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
    length += chunk.value.length
    if (length > maxBytes) {
      await reader.cancel()
      return null
    }
    chunks.push(chunk.value)
  }
  return new Uint8Array(await new Blob(chunks).arrayBuffer())
}
