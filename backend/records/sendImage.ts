import type { FastifyReply } from 'fastify'
import type { Backend } from '../Backend'
import { Refusal } from '../http/Refusal'
import type { Scope } from './Records'

const imageTypes = new Map([
  ...['png', 'jpeg', 'gif', 'webp', 'avif', 'bmp', 'heic'].map(ext => [ext, `image/${ext}`] as const),
  ['jpg', 'image/jpeg'],
  ['svg', 'image/svg+xml'],
  ['svg+xml', 'image/svg+xml'],
])

interface Sending {
  /** The browser keeps the image until somebody signs out or in. */
  isKept?: boolean
  /** Null for an image that may not be sent. */
  change?: (bytes: Buffer) => Buffer | null
}

export function sendImage(
  { storage, records }: Backend,
  scope: Scope,
  id: string,
  reply: FastifyReply,
  { isKept = false, change = bytes => bytes }: Sending = {},
): FastifyReply {
  const image = records.find(scope, 'images', id)
  const sql = 'SELECT bytes FROM imageBytes WHERE userId = ? AND vaultId = ? AND id = ?'
  const stored = image && storage.one<{ bytes: ArrayBuffer }>(sql, scope.userId, scope.vaultId, id)
  const bytes = stored && change(Buffer.from(stored.bytes))
  if (!bytes) throw new Refusal(404, 'unknown image')

  const ext = String(image['ext']).toLowerCase()
  const type = imageTypes.get(ext) ?? 'application/octet-stream'
  // An SVG drawing can hold scripts, and it is sent from the address of the web application. So none may run.
  reply.header('Content-Security-Policy', "sandbox; default-src 'none'; style-src 'unsafe-inline'")
  if (isKept) {
    reply.header('Cache-Control', 'private, max-age=31536000, immutable')
    // Pages of another port of this host would get it from the browser, without a token.
    reply.headers({ 'Cross-Origin-Resource-Policy': 'same-origin', Vary: 'Origin' })
    for (const name of Object.keys(reply.getHeaders())) if (name.startsWith('access-control-')) reply.removeHeader(name)
  }
  return reply.type(type).send(bytes)
}
