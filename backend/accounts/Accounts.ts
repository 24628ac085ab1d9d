import { randomUUID } from 'node:crypto'
import type { SrpVerifier } from '@/shared/srp/SrpClient'
import type { Backend } from '../Backend'

export interface Account {
  id: string
  email: string
  /** Both are null for somebody who only signs in through a provider. */
  salt: string | null
  verifier: string | null
  /** Whether its owner has shown that the address is theirs. */
  isConfirmed: 0 | 1
}

/** Who may sign in. What the application keeps about a user is a record like any other. */
export class Accounts {
  constructor(private readonly backend: Pick<Backend, 'storage' | 'records' | 'tokens' | 'live'>) {}

  byEmail(email: string): Account | undefined {
    return this.backend.storage.one('SELECT * FROM accounts WHERE email = ?', email)
  }

  byId(userId: string): Account | undefined {
    return this.backend.storage.one('SELECT * FROM accounts WHERE id = ?', userId)
  }

  create(email: string, password?: SrpVerifier): string {
    const { storage, records } = this.backend
    const id = randomUUID()
    const now = new Date().toISOString()
    storage.together(() => {
      const sql = 'INSERT INTO accounts VALUES (?, ?, ?, ?, ?)'
      storage.run(sql, id, email, password?.salt ?? null, password?.verifier ?? null, password ? 0 : 1)
      records.create({ userId: id, vaultId: '' }, 'user', [{ id, email, createdAt: now, updatedAt: now }])
    })
    return id
  }

  /**
   * Finds or makes the account of an address that a provider vouches for. Whoever registered the address with a
   * password, without ever showing that it is theirs, is locked out.
   */
  claim(email: string): string {
    const account = this.byEmail(email)
    if (account && !account.isConfirmed) this.setPassword(account.id, null)
    return account?.id ?? this.create(email)
  }

  /** To be called only when somebody has shown that the address is theirs. Every device then has to sign in again. */
  setPassword(userId: string, password: SrpVerifier | null): void {
    const { storage, tokens, live } = this.backend
    storage.together(() => {
      const sql = 'UPDATE accounts SET salt = ?, verifier = ?, isConfirmed = 1 WHERE id = ?'
      storage.run(sql, password?.salt ?? null, password?.verifier ?? null, userId)
      tokens.endAll(userId)
    })
    live.disconnect(userId)
  }

  /** Everything that belongs to the account goes with it. */
  delete(userId: string): void {
    const { storage, records, live } = this.backend
    storage.run('DELETE FROM accounts WHERE id = ?', userId)
    records.deletedPictures.erase(userId)
    live.disconnect(userId)
  }
}
