import { useDocumentStore } from '../document/useDocumentStore'
import { useVaultStore } from './useVaultStore'

/**
 * Opens the vault of what a reminder points to, with all its pages. The window may be opening just for that: what it
 * had open last comes first.
 */
export async function reachVault(vaultId: string): Promise<void> {
  const vaults = useVaultStore()
  const documents = useDocumentStore()
  await documents.whenLoaded()
  if (vaults.activeVaultId === vaultId) return

  await vaults.activate(vaultId)
  await documents.whenLoaded()
}
