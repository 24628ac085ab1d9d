import type { FastifyReply } from 'fastify'
import type { Backend } from '../Backend'
import { Refusal } from '../http/Refusal'
import { sendDrawing } from '../outside/sendDrawing'
import type { Scope } from './Records'

const imageTypes = new Map([
  ...['png', 'jpeg', 'gif', 'webp', 'avif', 'bmp'].map(ext => [ext, `image/${ext}`] as const),
  ['jpg', 'image/jpeg'],
  ['svg', 'image/svg+xml'],
  ['svg+xml', 'image/svg+xml'],
])

export function sendImage({ storage, records }: Backend, scope: Scope, id: string, reply: FastifyReply): FastifyReply {
  const sql = 'SELECT bytes FROM imageBytes WHERE userId = ? AND vaultId = ? AND id = ?'
  const stored = storage.one<{ bytes: ArrayBuffer }>(sql, scope.userId, scope.vaultId, id)
  if (!stored) throw new Refusal(404, 'unknown image')

  const ext = String(records.find(scope, 'images', id)?.['ext']).toLowerCase()
  const type = imageTypes.get(ext) ?? 'application/octet-stream'
  const bytes = Buffer.from(stored.bytes)
  // A drawing can hold scripts, and the web application lives at this very origin.
  reply.header('Content-Security-Policy', "sandbox; default-src 'none'; style-src 'unsafe-inline'")
  return type === 'image/svg+xml' ? sendDrawing(bytes, reply) : reply.type(type).send(bytes)
}
