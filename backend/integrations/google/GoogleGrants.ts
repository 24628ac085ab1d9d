import type { Backend } from '../../Backend'
import type { Scope } from '../../records/Records'
import { SecretBox } from '../../storage/SecretBox'

/**
 * The lasting tokens of connected Google accounts. They are sealed with the application's secret at Google, without
 * which nobody could use them anyway. They are deleted with their integration or their vault.
 */
export class GoogleGrants {
  constructor(private readonly backend: Pick<Backend, 'settings' | 'storage'>) {}

  private get box(): SecretBox {
    return new SecretBox(this.backend.settings.oauth.google?.clientSecret ?? '', 'google grants')
  }

  integrationOf({ userId, vaultId }: Scope, email: string): string | undefined {
    const query = 'SELECT integrationId FROM googleGrants WHERE userId = ? AND vaultId = ? AND email = ?'
    return this.backend.storage.one<{ integrationId: string }>(query, userId, vaultId, email)?.integrationId
  }

  keep({ userId, vaultId }: Scope, integrationId: string, email: string, refreshToken: string): void {
    const sealed = this.box.seal(refreshToken)
    this.backend.storage.run(
      'REPLACE INTO googleGrants VALUES (?, ?, ?, ?, ?)',
      userId,
      vaultId,
      integrationId,
      email,
      sealed,
    )
  }

  /** Undefined also when that secret has changed since. */
  refreshTokenOf({ userId, vaultId }: Scope, integrationId: string): string | undefined {
    const query = 'SELECT sealedToken FROM googleGrants WHERE userId = ? AND vaultId = ? AND integrationId = ?'
    const row = this.backend.storage.one<{ sealedToken: string }>(query, userId, vaultId, integrationId)
    return row && this.box.open(row.sealedToken)
  }
}
