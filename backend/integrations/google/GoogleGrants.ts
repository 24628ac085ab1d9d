import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto'
import type { Backend } from '../../Backend'
import type { Scope } from '../../records/Records'

const cipher = 'aes-256-gcm'
const [nonceLength, tagLength] = [12, 16]

/**
 * The lasting tokens of connected Google accounts. They are sealed under the application's secret at Google, without
 * which they would be of no use anyway, and go with their integration or their vault.
 */
export class GoogleGrants {
  constructor(private readonly backend: Pick<Backend, 'settings' | 'storage'>) {}

  private get key(): Buffer {
    const secret = this.backend.settings.oauth.google?.clientSecret ?? ''
    return Buffer.from(hkdfSync('sha256', secret, '', 'google grants', 32))
  }

  integrationOf({ userId, vaultId }: Scope, email: string): string | undefined {
    const query = 'SELECT integrationId FROM googleGrants WHERE userId = ? AND vaultId = ? AND email = ?'
    return this.backend.storage.one<{ integrationId: string }>(query, userId, vaultId, email)?.integrationId
  }

  keep({ userId, vaultId }: Scope, integrationId: string, email: string, refreshToken: string): void {
    const nonce = randomBytes(nonceLength)
    const sealer = createCipheriv(cipher, this.key, nonce)
    const text = Buffer.concat([sealer.update(refreshToken), sealer.final()])
    const sealed = Buffer.concat([nonce, sealer.getAuthTag(), text]).toString('base64')
    this.backend.storage.run(
      'REPLACE INTO googleGrants VALUES (?, ?, ?, ?, ?)',
      userId,
      vaultId,
      integrationId,
      email,
      sealed,
    )
  }

  /** Nothing too when the secret is another one by now. */
  refreshTokenOf({ userId, vaultId }: Scope, integrationId: string): string | undefined {
    const query = 'SELECT sealedToken FROM googleGrants WHERE userId = ? AND vaultId = ? AND integrationId = ?'
    const row = this.backend.storage.one<{ sealedToken: string }>(query, userId, vaultId, integrationId)
    if (!row) return undefined
    try {
      const sealed = Buffer.from(row.sealedToken, 'base64')
      const opener = createDecipheriv(cipher, this.key, sealed.subarray(0, nonceLength))
      opener.setAuthTag(sealed.subarray(nonceLength, nonceLength + tagLength))
      return Buffer.concat([opener.update(sealed.subarray(nonceLength + tagLength)), opener.final()]).toString()
    } catch {
      return undefined
    }
  }
}
