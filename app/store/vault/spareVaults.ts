import type { Vault } from '@/shared/records'

/**
 * The browser silently throws away a database that it finds damaged. So the host's settings also list the vaults that
 * lie in folders: these can be read again from their files.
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
