import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { SessionTokens } from '@/shared/cloud/contract'
import type { Settings } from '../settings'
import type { Storage } from '../storage/Storage'

/** Those that are made to stand in an address: each begins one thing, once and soon. */
export type TicketKind = 'sign-in' | 'connection'
export type TokenKind = 'access' | 'refresh' | 'reset' | TicketKind

export interface Grant {
  kind: TokenKind
  userId: string
  /** One log-in on one device. */
  sessionId: string
}

const hour = 3_600_000
const ticketLifetime = 5 * 60_000
const sessionLifetime = 90 * 24 * hour

export const randomToken = (): string => randomBytes(32).toString('base64url')
const hashOf = (token: string): string => createHash('sha256').update(token).digest('hex')

/** Tokens are random, and only their hashes are kept. */
export class Tokens {
  constructor(
    private readonly storage: Storage,
    private readonly settings: Settings,
  ) {}

  find(kind: TokenKind, token: string): Grant | undefined {
    const sql = 'SELECT kind, userId, sessionId FROM tokens WHERE hash = ? AND kind = ? AND expiresAt > ?'
    return this.storage.one(sql, hashOf(token), kind, Date.now())
  }

  startSession(userId: string): SessionTokens {
    const grant: Grant = { kind: 'refresh', userId, sessionId: randomUUID() }
    return this.renew(grant, randomToken())
  }

  /** The refresh token stays and lasts longer: a device that misses the answer must not be signed out by that. */
  renew(grant: Grant, refreshToken: string): SessionTokens {
    const accessToken = randomToken()
    const expiresAt = Date.now() + this.settings.accessTokenSeconds * 1000
    this.storage.together(() => {
      this.storage.run('DELETE FROM tokens WHERE expiresAt < ?', Date.now())
      this.keep(refreshToken, grant, Date.now() + sessionLifetime)
      this.keep(accessToken, { ...grant, kind: 'access' }, expiresAt)
    })
    return { accessToken, refreshToken, expiresAt: new Date(expiresAt).toISOString() }
  }

  createTicket(kind: TicketKind, userId: string): string {
    const token = randomToken()
    this.keep(token, { kind, userId, sessionId: '' }, Date.now() + ticketLifetime)
    return token
  }

  takeTicket(kind: TicketKind, token: string): Grant | undefined {
    const grant = this.find(kind, token)
    if (grant) this.storage.run('DELETE FROM tokens WHERE hash = ?', hashOf(token))
    return grant
  }

  createResetToken(userId: string): string {
    const token = randomToken()
    this.keep(token, { kind: 'reset', userId, sessionId: '' }, Date.now() + hour)
    return token
  }

  /** Its session goes on: the device renews the token. */
  revokeAccess(token: string): void {
    this.storage.run("DELETE FROM tokens WHERE hash = ? AND kind = 'access'", hashOf(token))
  }

  endSession(sessionId: string): void {
    this.storage.run('DELETE FROM tokens WHERE sessionId = ?', sessionId)
  }

  endAll(userId: string): void {
    this.storage.run('DELETE FROM tokens WHERE userId = ?', userId)
  }

  private keep(token: string, { kind, userId, sessionId }: Grant, expiresAt: number): void {
    this.storage.run('REPLACE INTO tokens VALUES (?, ?, ?, ?, ?)', hashOf(token), kind, userId, sessionId, expiresAt)
  }
}
