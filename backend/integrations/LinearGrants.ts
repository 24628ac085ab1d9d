import { createHash } from 'node:crypto'
import type { OAuthTokens } from '../outside/oauth'
import type { Scope } from '../records/Records'
import { SecretBox } from '../storage/SecretBox'
import type { Storage } from '../storage/Storage'

const boxOf = (firstToken: string) => new SecretBox(firstToken, 'linear grants')

/**
 * The newest tokens of each sign-in at Linear. They are found by the token that the application was handed first, and
 * sealed with it: the database alone opens no workspace.
 */
export class LinearGrants {
  constructor(private readonly storage: Storage) {}

  keep({ userId, vaultId }: Scope, firstToken: string, tokens: OAuthTokens): void {
    const sealed = boxOf(firstToken).seal(JSON.stringify(tokens))
    this.storage.run(
      'INSERT OR REPLACE INTO linearGrants VALUES (?, ?, ?, ?)',
      userId,
      vaultId,
      idOf(firstToken),
      sealed,
    )
  }

  find({ userId, vaultId }: Scope, firstToken: string): OAuthTokens | null {
    const query = 'SELECT sealed FROM linearGrants WHERE userId = ? AND vaultId = ? AND id = ?'
    const row = this.storage.one<{ sealed: string }>(query, userId, vaultId, idOf(firstToken))
    const text = row && boxOf(firstToken).open(row.sealed)
    return text ? (JSON.parse(text) as OAuthTokens) : null
  }
}

function idOf(token: string): string {
  return createHash('sha256').update(`id:${token}`).digest('hex')
}
