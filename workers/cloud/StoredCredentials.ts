import { isAccepted, type AuthService, type TokenSource } from '@/shared/cloud'
import type { SessionTokens } from '@/shared/cloud/contract'
import type { Credentials, User } from '@/shared/records'
import type { CloudContext } from './CloudContext'

/** The credentials in the table "users", renewed there when they have run out. */
export class StoredCredentials implements TokenSource {
  private renewal: Promise<string | null> | undefined
  private refusedRefreshToken: string | undefined

  constructor(
    private readonly context: CloudContext,
    private readonly auth: () => AuthService,
  ) {}

  async current(): Promise<string | null> {
    const { accessToken, expiresAt } = (await this.read()) ?? {}
    if (!accessToken) return null
    const hasExpired = expiresAt !== undefined && new Date(expiresAt).getTime() < Date.now()
    return (hasExpired && (await this.renew(accessToken))) || accessToken
  }

  /** Requests that were refused at the same time share one renewal. */
  renew(refused: string): Promise<string | null> {
    return (this.renewal ??= this.fetchNew(refused).finally(() => (this.renewal = undefined)))
  }

  async read(): Promise<Credentials | null> {
    return (await this.user())?.credentials ?? null
  }

  private async fetchNew(refused: string): Promise<string | null> {
    const { accessToken = null, refreshToken } = (await this.read()) ?? {}
    if (accessToken !== refused) return accessToken
    if (!refreshToken) return null

    const response = await this.auth().refresh(refreshToken)
    if (response.data?.error === 'session ended') this.reportEnd(refreshToken)
    if (!isAccepted(response) || !response.data) return null

    // Somebody who has logged out meanwhile must not be logged in again.
    const user = await this.user()
    if (user?.credentials?.refreshToken !== refreshToken) return null
    const entity = { id: user.id, credentials: toOwnClock(response.data, response.date) }
    await this.context.invoke('database', 'database save', { table: 'users', payload: { vaultId: '', entity } })
    this.context.emit('store', 'dispatch:user/checkForUpdate', undefined)
    return response.data.accessToken
  }

  private reportEnd(refreshToken: string): void {
    if (this.refusedRefreshToken === refreshToken) return
    this.refusedRefreshToken = refreshToken
    this.context.emit('appEvents', 'emit', { event: 'auth:expired' })
  }

  private async user(): Promise<User | null> {
    const request = { table: 'users', payload: { vaultId: '' }, callerContext: 'services/authOptions' }
    const users = await this.context.invoke('database', 'database list', request)
    return Array.isArray(users) && users.length === 1 ? users[0]! : null
  }
}

/** Tokens end by the backend's clock. If ours runs ahead, every token would seem to have ended as soon as it came. */
function toOwnClock(tokens: SessionTokens, backendTime = Date.now()): SessionTokens {
  const lifetime = new Date(tokens.expiresAt).getTime() - backendTime
  return { ...tokens, expiresAt: new Date(Date.now() + lifetime).toISOString() }
}
