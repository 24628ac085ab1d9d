import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { SessionTokens } from '@/shared/cloud/contract'
import type { Settings } from '../settings'
import type { Storage } from '../storage/Storage'

/** Tickets stand in addresses, which others can read. So each is good for one thing, once, and for a few minutes. */
export type TicketKind = 'sign-in' | 'connection'
export type TokenKind = 'access' | 'refresh' | 'reset' | TicketKind

export interface Grant {
  kind: TokenKind
  userId: string
  /** One log-in on one device. All tokens of it end together. */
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

  /**
   * The refresh token stays the same and is good for longer from now on. A new one could be lost with the answer, and
   * the device would be signed out.
   */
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

  /** For a token that others may have read. Its session goes on, since the device renews the token. */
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
