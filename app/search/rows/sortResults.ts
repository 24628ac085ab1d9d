import type { SearchHit } from '@/shared/bus/requests/search'
import { SearchIndex, sharedVaults } from '@/shared/constants'
import type { Keybind } from '@/shell/shortcuts/keybinds'
import { useVaultStore } from '@/store'
import type { SearchRow } from './SearchRow'

/** The rows of the open vault, then those of others. What can't be gone to or done any more is left out. */
export function sortResults(hits: SearchHit[], commands: Map<string, Keybind>): SearchRow[] {
  const vaults = useVaultStore()
  const rows = hits.flatMap((hit): SearchRow[] => {
    if (hit.searchIndexType === SearchIndex.COMMANDS) {
      const command = commands.get(hit.id)
      return command ? [{ ...hit, keybind: command.keybind, isActiveVault: true }] : []
    }
    const isActiveVault = hit.vaultId === vaults.activeVaultId || sharedVaults.includes(hit.vaultId)
    return isActiveVault || vaults.byId(hit.vaultId) ? [{ ...hit, isActiveVault }] : []
  })
  return [...rows.filter(row => row.isActiveVault), ...rows.filter(row => !row.isActiveVault)]
}
