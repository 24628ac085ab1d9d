import type { AppServices } from '@/services'
import { findAddressedFile } from '@/shared/pageHtml/patterns'
import type { Document } from '@/shared/records'
import { lastSegment } from '@/shared/vaultFolder'
import { escapePath, pathBetween } from '@/shared/vaultFolder/addresses'
import { useDocumentStore, useVaultStore } from '@/store'
import { tellFailure } from '@/store/records/tellFailure'
import { openLinkedPage } from './openLinkedPage'

/** Opens a file that lies in the folder of the vault, such as a PDF. False if the address does not name one. */
export function openLinkedFile(services: AppServices, address: string, from: Document | null | undefined): boolean {
  const vaultFolder = useVaultStore().active?.filepath?.replaceAll('\\', '/')
  const file = from && vaultFolder && findAddressedFile(address, useDocumentStore().filePath(from), vaultFolder)
  if (!file || !/\.\w+$/.test(file) || !window.hostBridge) return false
  void openWithSystem(services, file).then(async isThere => {
    if (!isThere) await openNearestFile(services, address, from)
  })
  return true
}

/** Opens the file that an address means as that of a picture does: exactly there, else the nearest of that name. */
export async function openNearestFile(services: AppServices, address: string, from: Document): Promise<void> {
  // One that was moved to another folder still has its name.
  const found = (await findFileAddress(address, from)) ?? (await findFileAddress(lastSegment(address, '/'), from))
  const page = found && useDocumentStore().byAddress(found, from)
  if (page) return openLinkedPage(services, page)
  const file = found && findAddressedFile(found, useDocumentStore().filePath(from))
  if (!file || !(await openWithSystem(services, file))) tellFailure(services, 'The linked file is not there.')
}

/** False if no file lies there. */
function openWithSystem({ config }: AppServices, file: string): Promise<boolean> {
  return window.hostBridge!.openFile(file.replaceAll('/', config.sep))
}

/** The way from a page to the file that is meant: "../Scans/paper.pdf" for "paper.pdf". The whole vault is looked through. */
export async function findFileAddress(address: string, from: Document): Promise<string | null> {
  const page = useDocumentStore().filePath(from)
  const file = await window.devicedriver?.Vault.findFile({ address, page }).catch(() => null)
  return file ? addressOfFile(file, from) : null
}

export function addressOfFile(file: string, from: Document): string {
  return escapePath(pathBetween(useDocumentStore().filePath(from), file.replaceAll('\\', '/')))
}
