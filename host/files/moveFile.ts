import { lstat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { createFolders, renameOver, replaceKeeping } from './replaceFile'
import type { VaultFolder } from './VaultFolders'

/** Answers where a file that lay at the new path was kept. */
export async function moveFile(vault: VaultFolder, from: string, to: string): Promise<string | undefined> {
  await createFolders(vault, dirname(to))
  const [source, target] = await Promise.all([lstat(from), lstat(to).catch(() => null)])
  // On a file system that ignores case, a file that only changes its case is in its own way.
  const isOtherFile = target !== null && target.ino !== source.ino
  const { isDone, keptCopy } = await replaceKeeping(to, isOtherFile, () =>
    Promise.resolve(renameOver(from, to, target)),
  )
  if (!isDone) return moveFile(vault, from, to)
  vault.register.registerRename(from, to)
  return keptCopy
}
