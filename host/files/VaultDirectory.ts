import { mkdir, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { FileFailureCode, safeFileName, type FileOutcome } from '@/shared/vaultFolder'
import { FileError, outcomeOf } from './FileError'
import type { VaultFolders } from './VaultFolders'

/** Finds and makes the folders in which vaults lie. */
export class VaultDirectory {
  constructor(private readonly folders: VaultFolders) {}

  async exists(vaultId: string | undefined, path: string | null | undefined): Promise<boolean> {
    const vault = this.folders.get(vaultId ?? '')
    if (vault && vault.path === path) return vault.presence.answersInTime()
    return path ? (await stat(path).catch(() => null))?.isDirectory() === true : false
  }

  async list(path: string, type?: 'folder'): Promise<{ name: string; isFile: boolean; isDirectory: boolean }[]> {
    const entries = await readdir(path, { withFileTypes: true })
    return entries
      .filter(entry => type !== 'folder' || entry.isDirectory())
      .map(entry => ({ name: entry.name, isFile: entry.isFile(), isDirectory: entry.isDirectory() }))
  }

  makeAnew(vaultId: string): Promise<FileOutcome> {
    const vault = this.folders.get(vaultId)
    return outcomeOf(vault?.path ?? '', async () => {
      if (!vault) throw new FileError(FileFailureCode.OUTSIDE_VAULT, `Vault ${vaultId} is not known`)
      await vault.presence.makeAnew()
    })
  }

  createRootFolder(path: string): Promise<FileOutcome> {
    return outcomeOf(path, async () => void (await this.make(path)))
  }

  /** The path of the new folder; nothing when it is there already. */
  createFolder(parent: string, name: string): Promise<string | undefined> {
    return this.make(join(parent, safeFileName(name, 'New Folder')))
  }

  /** Only where the user picked a place for it. */
  private async make(path: string): Promise<string | undefined> {
    if (!(await this.folders.mayRead(path))) {
      throw new FileError(FileFailureCode.OUTSIDE_VAULT, 'The user did not pick this place')
    }
    return mkdir(path, { recursive: true })
  }
}
