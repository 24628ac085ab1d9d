import { createHash } from 'node:crypto'
import type { FastifyReply } from 'fastify'
import { drawingBytesToShow } from '@/shared/drawings'
import { ShortMemory } from '../http/ShortMemory'

const day = 24 * 3600_000
/**
 * What is sent in place of each drawing, by the digest of its bytes. Null for one that is sent itself. If it were
 * measured anew for each visitor, all others would have to wait.
 */
const replacements = new ShortMemory<Uint8Array | null>(day)

/** Sends an SVG drawing. One that would hold up the window is replaced, as the host does it on the desktop. */
export function sendDrawing(bytes: Buffer, reply: FastifyReply): FastifyReply {
  const digest = createHash('sha256').update(bytes).digest('base64')
  let replacement = replacements.get(digest)
  if (replacement === undefined) {
    const shown = drawingBytesToShow(bytes)
    replacement = replacements.set(digest, shown === bytes ? null : shown)
  }
  return reply.type('image/svg+xml').send(Buffer.from(replacement ?? bytes))
}
