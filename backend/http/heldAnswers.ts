import { setTimeout as wait } from 'node:timers/promises'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { largestUpload } from '@/shared/cloud/contract'
import { Refusal } from './Refusal'

const MEGABYTE = 1024 * 1024
const mostOfAccounts = 512 * MEGABYTE
/** Enough for a few devices that fetch large pictures side by side. */
const mostOfAccount = 256 * MEGABYTE
/** Visitors of published pages, and whoever else has no account, have this together. */
const mostOfStrangers = 128 * MEGABYTE
/** Milliseconds. A connection with something to send ends at the second look that finds nothing taken: after a minute. */
const longestPause = 30_000
/** Milliseconds. By then those who take nothing have been sent away. */
const longestWait = 120_000

const strangers = ''
/** By account. */
const held = new Map<string, number>()
let ofAccounts = 0

/**
 * Counts the bytes of answers that are made and not yet taken. Whoever asks for much and never reads would otherwise
 * fill the memory that all share. Strangers take nothing away from accounts.
 */
export function hold(userId: string, size: number): () => void {
  if (isTooMuch(userId, size)) throw new Refusal(503, 'too many answers are on their way')
  add(size)
  return () => add(-size)

  function add(bytes: number): void {
    const sum = (held.get(userId) ?? 0) + bytes
    if (sum > 0) held.set(userId, sum)
    else held.delete(userId)
    if (userId !== strangers) ofAccounts += bytes
  }
}

function isTooMuch(userId: string, size: number): boolean {
  const own = held.get(userId) ?? 0
  // Even the largest answer is given to somebody who waits for no other.
  if (own === 0) return false
  if (userId === strangers) return own + size > mostOfStrangers
  return own + size > mostOfAccount || ofAccounts + size > mostOfAccounts
}

/**
 * For routes of pictures. A browser shows none that it was refused, and many visitors on slow lines may take the large
 * ones of a page at the same time. So each waits until there is room, before its picture is read.
 */
export async function awaitRoom({ caller }: FastifyRequest, { raw }: FastifyReply): Promise<void> {
  const end = Date.now() + longestWait
  while (isTooMuch(caller?.userId ?? strangers, largestUpload) && !raw.destroyed && Date.now() < end) await wait(100)
}

/** Holds a part of an answer, or all of it, as its reader's. */
export function holdFor({ request }: FastifyReply, size: number): () => void {
  return hold(request.caller?.userId ?? strangers, size)
}

/** Ends an answer of which nothing is taken for a minute. */
export function endIfUnread({ raw }: FastifyReply): void {
  // After the answer, the server gives the connection another time.
  raw.socket?.setTimeout(longestPause)
}

/** Answers that are sent in parts count each part themselves (`sendParts`). */
export function limitHeldAnswers(server: FastifyInstance): void {
  server.addHook('onSend', (_request, reply, payload, done) => {
    const isWhole = typeof payload === 'string' || Buffer.isBuffer(payload)
    // Whoever is refused is told so.
    if (!isWhole || reply.statusCode >= 400) return done()
    try {
      const release = holdFor(reply, payload.length)
      endIfUnread(reply)
      reply.raw.once('close', release)
      done()
    } catch (error) {
      done(error as Refusal)
    }
  })
}
