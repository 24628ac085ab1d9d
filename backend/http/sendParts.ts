import { Readable } from 'node:stream'
import type { FastifyReply } from 'fastify'
import { hold } from './heldAnswers'

const mostAtOnce = 1024 * 1024

/**
 * Sends JSON that is made in parts. A short answer is made whole before it is sent, so that a failure can still be
 * told. Of a long one only as much is made as the caller has taken.
 */
export function sendParts(reply: FastifyReply, parts: Iterator<string>): FastifyReply {
  reply.type('application/json')
  const start = takeSome(parts)
  return reply.send(start.length < mostAtOnce ? start : Readable.from(continueWith(start, parts)))
}

function* continueWith(start: string, parts: Iterator<string>): Generator<string> {
  for (let text = start; text; text = takeSome(parts)) {
    const release = hold(text.length)
    try {
      yield text
    } finally {
      release()
    }
  }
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
