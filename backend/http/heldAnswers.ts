import type { FastifyInstance } from 'fastify'
import { Refusal } from './Refusal'

const large = 2 * 1024 * 1024
const most = 512 * 1024 * 1024
/** Milliseconds that a reader may take nothing of an answer. */
const longestPause = 60_000

let held = 0

/**
 * Counts the bytes of answers that are made and not yet taken. Whoever asks for much and never reads would otherwise
 * fill the memory that all share.
 */
export function hold(size: number): () => void {
  if (size < large) return () => {}
  if (held + size > most) throw new Refusal(503, 'too many large answers are on their way')
  held += size
  return () => void (held -= size)
}

/** Answers that are sent in parts count each part themselves (`sendParts`). */
export function limitHeldAnswers(server: FastifyInstance): void {
  server.addHook('onSend', (_request, { raw }, payload, done) => {
    const isWhole = typeof payload === 'string' || Buffer.isBuffer(payload)
    if (!isWhole || payload.length < large) return done()
    try {
      const release = hold(payload.length)
      const { socket } = raw
      socket?.setTimeout(longestPause)
      raw.once('close', () => {
        socket?.setTimeout(0)
        release()
      })
      done()
    } catch (error) {
      done(error as Refusal)
    }
  })
}
