import type { AppServices } from '@/services'
import { findAddressedFile } from '@/shared/pageHtml/patterns'
import type { Document } from '@/shared/records'
import { tellFailure } from '@/store/records/tellFailure'

/** A file that lies in the vault beside the pages, such as a PDF. False for an address that names none. */
export function openLinkedFile(services: AppServices, address: string, from: Document | null | undefined): boolean {
  const isOnWindows = from?.filepath?.includes('\\')
  const file = from?.filepath && findAddressedFile(address, from.filepath.replaceAll('\\', '/'))
  if (!file || !/\.\w+$/.test(file) || !window.hostBridge) return false
  void window.hostBridge.openFile(isOnWindows ? file.replaceAll('/', '\\') : file).then(isThere => {
    if (!isThere) tellFailure(services, 'The linked file is not there.')
  })
  return true
}
