import { createHash } from 'node:crypto'
import type { FastifyReply } from 'fastify'
import { drawingBytesToShow } from '@/shared/drawings'
import { ShortMemory } from '../http/ShortMemory'

const day = 24 * 3600_000
/**
 * What is sent in place of a drawing, by the digest of its bytes; null where it is sent itself. To measure it for each
 * visitor would hold up all others.
 */
const replacements = new ShortMemory<Uint8Array | null>(day)

/** One that would hold up the window is left out, as the host does it on the desktop. */
export function sendDrawing(bytes: Buffer, reply: FastifyReply): FastifyReply {
  const digest = createHash('sha256').update(bytes).digest('base64')
  let replacement = replacements.get(digest)
  if (replacement === undefined) {
    const shown = drawingBytesToShow(bytes)
    replacement = replacements.set(digest, shown === bytes ? null : shown)
  }
  return reply.type('image/svg+xml').send(Buffer.from(replacement ?? bytes))
}
