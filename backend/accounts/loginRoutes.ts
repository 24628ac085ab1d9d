import { createHash, randomBytes } from 'node:crypto'
import { setImmediate as answerOthers } from 'node:timers/promises'
import { z } from 'zod'
import { validEmail } from '@/shared/cloud/accountRules'
import { apiRoot } from '@/shared/cloud/contract'
import { createTurns } from '@/shared/timing/createTurns'
import { KeyedQueue } from '@/shared/timing/KeyedQueue'
import type { Backend } from '../Backend'
import { forAnybody } from '../http/guardRoutes'
import { networkOf } from '../http/networkOf'
import { read, Refusal } from '../http/Refusal'
import { ShortMemory } from '../http/ShortMemory'
import { AttemptLimit } from './AttemptLimit'
import { callerOf } from './Guesses'
import { PasswordChallenge } from './PasswordChallenge'
import { hexDigits, passwordShape } from './passwordShape'
import { randomToken } from './Tokens'

const root = `${apiRoot}/auth`
const withEmail = z.object({ email: z.string().max(254).refine(validEmail, 'not an address').toLowerCase() })
const withRefreshToken = z.object({ refreshToken: z.string() })
const challengeAnswer = z.object({ id: z.string(), clientKey: hexDigits(1024), proof: hexDigits(1, 128) })

export function loginRoutes({ server, settings, accounts, guesses, tokens, live, mailer }: Backend): void {
  const challenges = new ShortMemory<{ email: string; challenge: PasswordChallenge }>(60_000)
  const byCaller = new AttemptLimit(200)
  const resetsByCaller = new AttemptLimit(5)
  const resets = new AttemptLimit(20)
  const inTurn = createTurns()
  const ofCaller = new KeyedQueue()

  /**
   * Nobody is answered while a password is computed. So one comes after the other, and others are answered in between.
   * Whoever sends many waits for their own: somebody else is next as soon as one of them is done.
   */
  function compute<Result>(ip: string, work: () => Result): Promise<Result> {
    const next = () => answerOthers().then(work)
    return ofCaller.run(networkOf(ip), () => inTurn(next))
  }

  server.post(`${root}/register`, forAnybody, ({ body, ip }) => {
    byCaller.count(networkOf(ip))
    const { email } = read(withEmail, body)
    const password = read(passwordShape, body)
    if (accounts.byEmail(email)) throw new Refusal(409, 'user exists')
    return tokens.startSession(accounts.create(email, password))
  })

  server.post(`${root}/challenge`, forAnybody, async ({ body, ip }) => {
    const { email } = read(withEmail, body)
    // The owner is counted apart from others at the same address, who could otherwise use up what the owner has left.
    byCaller.count(guesses.isOwnersPlace(email, ip) ? callerOf(email, ip) : networkOf(ip))
    guesses.requireFew(email, ip)
    // An account that does not exist, or has no password, gets a challenge like any other, which nobody can meet. So
    // nobody learns which accounts there are.
    const account = accounts.byEmail(email)
    const salt = account?.salt ?? createHash('sha256').update(email).digest('hex')
    const verifier = account?.verifier ?? randomBytes(511).toString('hex')
    const challenge = await compute(ip, () => new PasswordChallenge(verifier))
    const id = randomToken()
    challenges.set(id, { email, challenge })
    return { id, salt, serverKey: challenge.serverKey }
  })

  server.post(`${root}/login`, forAnybody, ({ body, ip }) => {
    const answer = read(challengeAnswer, body)
    const asked = challenges.take(answer.id)
    if (!asked) throw new Refusal(401, 'invalid email or password')
    return compute(ip, () => {
      const { email, challenge } = asked
      // Asked again here, since somebody can ask for many challenges before they answer the first.
      guesses.requireFew(email, ip)
      const account = challenge.isMetBy(answer) && accounts.byEmail(email)
      if (!account || account.verifier !== challenge.verifier) {
        guesses.addWrong(email, ip)
        throw new Refusal(401, 'invalid email or password')
      }
      guesses.trust(email, ip)
      return tokens.startSession(account.id)
    })
  })

  server.post(`${root}/refresh`, forAnybody, ({ body, ip }) => {
    const { refreshToken } = read(withRefreshToken, body)
    const arrival = tokens.takeTicket('sign-in', refreshToken)
    if (arrival) return tokens.startSession(arrival.userId)
    const grant = tokens.find('refresh', refreshToken)
    if (!grant) throw new Refusal(401, 'session ended')
    const email = accounts.byId(grant.userId)?.email
    if (email) guesses.trust(email, ip)
    return tokens.renew(grant, refreshToken)
  })

  server.post(`${root}/logout`, forAnybody, ({ body }) => {
    const grant = tokens.find('refresh', read(withRefreshToken, body).refreshToken)
    if (grant) {
      tokens.endSession(grant.sessionId)
      live.disconnect(grant.userId, grant.sessionId)
    }
    return {}
  })

  // A browser drops the pictures that `sendImage` lets it keep. Its "storage" holds pages that are not sent yet, and stays.
  server.post(`${root}/forget`, forAnybody, (_request, reply) => reply.header('Clear-Site-Data', '"cache"').send({}))

  server.post(`${root}/reset`, forAnybody, async ({ body, ip }) => {
    byCaller.count(networkOf(ip))
    const { email } = read(withEmail, body)
    resetsByCaller.count(callerOf(email, ip))
    const account = accounts.byEmail(email)
    // The box then holds links enough that still open the account. The answer is the same, so that nobody learns of it.
    if (!account || resets.isReached(email)) return {}
    resets.add(email)

    const query = new URLSearchParams({ token: tokens.createResetToken(account.id), email })
    const lines = [
      'Open this link within an hour to choose a new password for velnor:',
      `${settings.webUrl}/auth/reset?${query}`,
      'If you did not ask for it, ignore this mail: your password stays as it is.',
    ]
    await mailer.send(email, 'Reset your velnor password', lines.join('\n\n'))
    return {}
  })
}
