import type { FileOutcome } from '@/shared/vaultFolder'
import { outcomeOf } from './FileError'
import { exists } from './replaceFile'
import type { VaultFolders } from './VaultFolders'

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

  remove(filepath: string, vaultId: string | undefined, work: () => Promise<void>): Promise<FileOutcome> {
    return outcomeOf(filepath, async () => {
      const vault = await this.folders.forWriting(filepath, vaultId)
      await vault.inTurn(async () => {
        if (await exists(filepath)) await work()
        vault.register.registerDelete(filepath)
      })
    })
  }
}
