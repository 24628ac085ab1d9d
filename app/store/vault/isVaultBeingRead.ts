import { useDocumentStore } from '../document/useDocumentStore'
import { useVaultStore } from './useVaultStore'

/** Whether more may be found in the open vault in a moment, as during a first import. */
export function isVaultBeingRead(): boolean {
  return !useDocumentStore().isLoaded || useVaultStore().loadingProgress !== null
}
