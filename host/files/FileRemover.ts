import { readdir, rename, rmdir } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { pathCandidates, TRASH_FOLDER, type FileOutcome } from '@/shared/vaultFolder'
import { outcomeOf } from './FileError'
import { createFolders, exists, lstatIfThere, refuseIfMoved } from './replaceFile'
import type { VaultFolder, VaultFolders } from './VaultFolders'

/** Moves files and folders to the system's trash. */
export class FileRemover {
  constructor(
    private readonly folders: VaultFolders,
    private readonly moveToTrash: (paths: string[]) => Promise<void>,
  ) {}

  /** What is no longer there counts as removed. */
  trash({ vaultId, filepath }: { vaultId?: string; filepath?: string | null }): Promise<FileOutcome> {
    if (!filepath) return Promise.resolve({ filepath: '' })
    return this.remove(filepath, vaultId, () => this.moveToTrash([filepath]))
  }

  /**
   * Its pages have left for the archive, but another program can make one there until the last moment. So the
   * directory is emptied and removed, which fails while anything is in it.
   */
  trashArchived({ vaultId, filepath }: { vaultId?: string; filepath?: string | null }): Promise<FileOutcome> {
    if (!filepath) return Promise.resolve({ filepath: '' })
    return this.remove(filepath, vaultId, vault => this.emptyAndRemove(vault, filepath))
  }

  private async emptyAndRemove(vault: VaultFolder, directory: string): Promise<void> {
    const rest: string[] = []
    for (const entry of await readdir(directory, { withFileTypes: true })) {
      const path = join(directory, entry.name)
      if (entry.name.startsWith('.')) rest.push(path)
      else if (entry.isDirectory()) await this.emptyAndRemove(vault, path)
      else if (/\.md$/i.test(entry.name)) await moveToArchive(vault, path, entry.name)
      else rest.push(path)
    }
    if (rest.length > 0) await this.moveToTrash(rest)
    await rmdir(directory)
  }

  remove(
    filepath: string,
    vaultId: string | undefined,
    work: (vault: VaultFolder) => Promise<void>,
  ): Promise<FileOutcome> {
    return outcomeOf(filepath, async () => {
      const vault = await this.folders.forWriting(filepath, vaultId)
      await vault.inTurn(async () => {
        const stats = await lstatIfThere(filepath)
        if (!stats) refuseIfMoved(vault, filepath)
        else if (vault.register.isOtherFolder(filepath, stats)) return
        else await work(vault)
        vault.register.registerDelete(filepath)
      })
    })
  }
}

/** Not registered as our own doing: the watcher is to find the page there. */
async function moveToArchive(vault: VaultFolder, path: string, name: string): Promise<void> {
  const archive = join(vault.path, TRASH_FOLDER)
  await createFolders(vault, archive)
  for (const free of pathCandidates(join(archive, name.slice(0, -3)), '.md', sep)) {
    if (!(await exists(free))) return rename(path, free)
  }
}
