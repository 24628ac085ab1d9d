import type { Vault } from '@/shared/records'

/**
 * The browser throws away a database that it finds damaged, and says nothing. So the vaults that lie in folders are noted
 * in the host's settings too: from their files they can be read again.
 */
const KEY = 'spareVaults'

export function keepSpareVaults(vaults: readonly Vault[]): void {
  const spare = vaults
    .filter(({ type, filepath }) => type === 'local' && filepath)
    .map(({ id, name, color, type, filepath }) => ({ id, name, color, type, filepath }))
  if (JSON.stringify(spare) !== JSON.stringify(readSpareVaults())) window.hostBridge?.store.set(KEY, spare)
}

export function readSpareVaults(): Vault[] {
  const spare = window.hostBridge?.store.get(KEY)
  return Array.isArray(spare) ? (spare as Vault[]) : []
}
