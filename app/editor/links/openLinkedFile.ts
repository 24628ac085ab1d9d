import type { AppServices } from '@/services'
import { findAddressedFile } from '@/shared/pageHtml/patterns'
import type { Document } from '@/shared/records'
import { useVaultStore } from '@/store'
import { tellFailure } from '@/store/records/tellFailure'

/** Opens a file that lies in the folder of the vault, such as a PDF. False if the address does not name one. */
export function openLinkedFile(services: AppServices, address: string, from: Document | null | undefined): boolean {
  const isOnWindows = from?.filepath?.includes('\\')
  const vaultFolder = useVaultStore().active?.filepath?.replaceAll('\\', '/')
  const file = from?.filepath && findAddressedFile(address, from.filepath.replaceAll('\\', '/'), vaultFolder)
  if (!file || !/\.\w+$/.test(file) || !window.hostBridge) return false
  void window.hostBridge.openFile(isOnWindows ? file.replaceAll('/', '\\') : file).then(isThere => {
    if (!isThere) tellFailure(services, 'The linked file is not there.')
  })
  return true
}
