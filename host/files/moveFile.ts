import { renameSync } from 'node:fs'
import { lstat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { createFolders, makeTemporaryPath, renameOver, replaceKeeping } from './replaceFile'
import type { VaultFolder } from './VaultFolders'

/**
 * Moves a file. Another one that lies at the new path is kept under a free name, which is the answer, unless it may be
 * replaced.
 */
export async function moveFile(
  vault: VaultFolder,
  from: string,
  to: string,
  mayReplace: () => Promise<boolean>,
): Promise<string | undefined> {
  await createFolders(vault, dirname(to))
  const [source, target] = await Promise.all([lstat(from), lstat(to).catch(() => null)])
  // Where the system ignores case, renaming "trip.md" to "Trip.md" finds the file itself at the new path.
  const isOtherFile = target !== null && target.ino !== source.ino
  const { isDone, keptCopy } = await replaceKeeping(to, isOtherFile && !(await mayReplace()), () =>
    Promise.resolve(renameOver(from, to, target)),
  )
  if (!isDone) return moveFile(vault, from, to, mayReplace)
  vault.register.registerRename(from, to)
  return keptCopy
}

/** Moves a file or folder to a free path. Synchronous, so that the watcher never sees disk and register disagree. */
export function moveEntry({ register }: VaultFolder, from: string, to: string): void {
  renameSync(from, to)
  register.registerRename(from, to)
}

/** Synchronous for the same reason. */
export function exchangeFiles(vault: VaultFolder, one: string, other: string): void {
  const aside = makeTemporaryPath(dirname(other))
  moveEntry(vault, other, aside)
  moveEntry(vault, one, other)
  moveEntry(vault, aside, one)
}
