import { Readable } from 'node:stream'
import type { FastifyReply } from 'fastify'
import { hold } from './heldAnswers'

const mostAtOnce = 1024 * 1024

/**
 * Sends JSON that comes in parts. A short one goes whole, so that a failure in it is still an answer; of a long one no
 * more is made than the caller has taken.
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

/** The parts of an array whose entries are JSON already. */
export function* partsOfArray(entries: Iterable<string>): Generator<string> {
  let separator = '['
  for (const entry of entries) {
    yield separator + entry
    separator = ','
  }
  yield separator === '[' ? '[]' : ']'
}
