import { once } from 'node:events'
import { Readable } from 'node:stream'
import type { FastifyReply } from 'fastify'
import { endIfUnread, holdFor } from './heldAnswers'

const mostAtOnce = 256 * 1024

/**
 * Sends JSON that is made in parts. A short answer is made whole before it is sent, so that a failure can still be
 * told. Of a long one only as much is made as the caller has taken.
 */
export function sendParts(reply: FastifyReply, parts: Iterator<string>): FastifyReply {
  reply.type('application/json')
  const start = takeSome(parts)
  if (start.length < mostAtOnce) return reply.send(start)
  endIfUnread(reply)
  return reply.send(Readable.from(continueWith(reply, start, parts)))
}

async function* continueWith(reply: FastifyReply, start: string, parts: Iterator<string>): AsyncGenerator<string> {
  for (let text = start; text; text = takeSome(parts)) {
    const release = holdFor(reply, text.length)
    try {
      yield text
      await taken(reply)
    } finally {
      release()
    }
  }
}

/** The stream asks for the next part as soon as it has passed on the last one, read or not. */
async function taken({ raw }: FastifyReply): Promise<void> {
  if (!raw.writableNeedDrain || raw.destroyed) return
  const isOver = new AbortController()
  const { signal } = isOver
  await Promise.race(['drain', 'close'].map(event => once(raw, event, { signal }))).finally(() => isOver.abort())
}

function takeSome(parts: Iterator<string>): string {
  let text = ''
  while (text.length < mostAtOnce) {
    const part = parts.next()
    if (part.done) break
    text += part.value
  }
  return text
}

/** Makes the JSON of an array from entries that are JSON already. */
export function* partsOfArray(entries: Iterable<string>): Generator<string> {
  let separator = '['
  for (const entry of entries) {
    yield separator + entry
    separator = ','
  }
  yield separator === '[' ? '[]' : ']'
}
