import { lstat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { createFolders, keepCopy, renameOver } from './replaceFile'
import type { VaultFolder } from './VaultFolders'

/** Answers where a file that lay at the new path was kept. */
export async function moveFile(vault: VaultFolder, from: string, to: string): Promise<string | undefined> {
  await createFolders(vault, dirname(to))
  const [source, target] = await Promise.all([lstat(from), lstat(to).catch(() => null)])
  // On a file system that ignores case, a file that only changes its case is in its own way.
  const keptCopy = target && target.ino !== source.ino ? await keepCopy(to) : undefined
  if (!renameOver(from, to, target)) return moveFile(vault, from, to)
  vault.register.registerRename(from, to)
  return keptCopy
}
