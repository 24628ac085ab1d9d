import type { Scope } from '../records/Records'

/** Names of pictures that are kept at most, of all pages together. */
const mostNames = 1_000_000

/**
 * Which pictures each published page shows. A browser asks for them one by one, and each time the whole page would be
 * read again. Worked out once, this holds until something in the vault changes.
 */
export class ShownPictures {
  private readonly vaults = new Map<string, Map<string, ReadonlySet<string>>>()
  private names = 0

  of({ userId, vaultId }: Scope, address: string, find: () => Iterable<string>): ReadonlySet<string> {
    const key = `${userId}/${vaultId}`
    const known = this.vaults.get(key)?.get(address)
    if (known) return known

    const found = new Set(find())
    this.names += found.size + 1
    if (this.names > mostNames) {
      this.vaults.clear()
      this.names = found.size + 1
    }
    const ofVault = this.vaults.get(key) ?? new Map<string, ReadonlySet<string>>()
    this.vaults.set(key, ofVault.set(address, found))
    return found
  }

  forget({ userId, vaultId }: Scope): void {
    const key = `${userId}/${vaultId}`
    for (const { size } of this.vaults.get(key)?.values() ?? []) this.names -= size + 1
    this.vaults.delete(key)
  }
}
