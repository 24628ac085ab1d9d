import { isHttpAddress } from '../addresses'
import { bytesToBase64, toBytes } from '../bytes'
import { failedAnswer, outsideLimits, type OutsideAnswer, type OutsideRequest } from './OutsideRequest'

/** Never throws, and never waits or reads for ever. A redirect to another origin goes without "authorization". */
export async function fetchWithinLimits(request: OutsideRequest): Promise<OutsideAnswer> {
  const { url, method, headers, body, maxBytes = outsideLimits.maxBytes, timeout = outsideLimits.timeout } = request
  if (!isHttpAddress(url)) return failedAnswer('address')

  const signal = AbortSignal.timeout(timeout)
  try {
    const { address, signIn } = withoutCredentials(url)
    const response = await fetch(address, {
      method,
      headers: { ...signIn, ...headers },
      body,
      signal,
      credentials: 'omit',
    })
    const bytes = await readAtMost(response, maxBytes)
    if (!bytes) return failedAnswer('too large')
    const answered: Record<string, string> = {}
    response.headers.forEach((value, name) => (answered[name] = value))
    return { status: response.status, statusText: response.statusText, headers: answered, body: bytes }
  } catch (error) {
    // The error would quote the address, which may hold a secret.
    if (isOfCertificate(error)) return failedAnswer('certificate')
    return failedAnswer(signal.aborted ? 'timeout' : 'unreachable')
  }
}

/** Such as "DEPTH_ZERO_SELF_SIGNED_CERT" and "UNABLE_TO_VERIFY_LEAF_SIGNATURE". */
function isOfCertificate(error: unknown): boolean {
  const { code } = ((error as Error).cause ?? {}) as { code?: string }
  return /CERT|SIGNATURE/.test(code ?? '')
}

/** The address of a private calendar may hold a name and a password, and `fetch` refuses such addresses. */
function withoutCredentials(url: string): { address: URL; signIn?: Record<string, string> } {
  const address = new URL(url)
  const { username, password } = address
  if (!username && !password) return { address }
  address.username = address.password = ''
  const credentials = toBytes([username, password].map(decodeURIComponent).join(':'))
  return { address, signIn: { authorization: `Basic ${bytesToBase64(credentials)}` } }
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
