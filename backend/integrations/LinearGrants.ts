import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto'
import type { OAuthTokens } from '../outside/oauth'
import type { Scope } from '../records/Records'
import type { Storage } from '../storage/Storage'

const CIPHER = 'aes-256-gcm'

/**
 * The newest tokens of each sign-in at Linear. They are found by the token that the application was handed first, and
 * sealed with it: the data folder alone opens no workspace.
 */
export class LinearGrants {
  constructor(private readonly storage: Storage) {}

  keep({ userId, vaultId }: Scope, firstToken: string, tokens: OAuthTokens): void {
    const nonce = randomBytes(12)
    const cipher = createCipheriv(CIPHER, derive('key', firstToken), nonce)
    const secret = Buffer.concat([cipher.update(JSON.stringify(tokens)), cipher.final()])
    const sealed = Buffer.concat([nonce, cipher.getAuthTag(), secret]).toString('base64')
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
    if (!row) return null
    const sealed = Buffer.from(row.sealed, 'base64')
    const decipher = createDecipheriv(CIPHER, derive('key', firstToken), sealed.subarray(0, 12))
    decipher.setAuthTag(sealed.subarray(12, 28))
    return JSON.parse(Buffer.concat([decipher.update(sealed.subarray(28)), decipher.final()]).toString()) as OAuthTokens
  }
}

function derive(purpose: string, token: string): Buffer {
  return createHash('sha256').update(`${purpose}:${token}`).digest()
}

function idOf(token: string): string {
  return derive('id', token).toString('hex')
}
