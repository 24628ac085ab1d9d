import { useDocumentStore } from '../document/useDocumentStore'
import { useVaultStore } from './useVaultStore'

/**
 * Opens the vault that a reminder belongs to, and waits until all its pages are there. If the reminder has started the
 * application, this first waits for the vault that was open last.
 */
export async function reachVault(vaultId: string): Promise<void> {
  const vaults = useVaultStore()
  const documents = useDocumentStore()
  await documents.whenRead()
  if (vaults.activeVaultId === vaultId) return

  await vaults.activate(vaultId)
  await documents.whenRead()
}
