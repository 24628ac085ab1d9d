import type { FastifyInstance } from 'fastify'
import { Refusal } from './Refusal'

const large = 2 * 1024 * 1024
const most = 512 * 1024 * 1024
/** Of a reader who takes nothing. */
const longestPause = 60_000

let held = 0

/** Counts what is made and not yet taken: whoever asks for much and never reads would fill the memory of all. */
export function hold(size: number): () => void {
  if (size < large) return () => {}
  if (held + size > most) throw new Refusal(503, 'too many large answers are on their way')
  held += size
  return () => void (held -= size)
}

/** An answer in parts counts each of them itself. */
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
