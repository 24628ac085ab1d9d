import { lstatSync, renameSync } from 'node:fs'
import { dirname } from 'node:path'
import type { PageMove } from '@/shared/vaultFolder'
import { createFolders, getTimestamps } from './replaceFile'
import type { VaultFolder, VaultFolders } from './VaultFolders'

/** After so many files others may write in the vault. */
const AT_ONCE = 200

/**
 * Moves files in which nothing changes, such as those of an archived folder. Each is moved only if it is as it was when
 * the database last had to do with it. For the others the answer is false.
 */
export async function moveUnchanged(folders: VaultFolders, moves: PageMove[]): Promise<boolean[]> {
  const moved: boolean[] = []
  for (let start = 0; start < moves.length; start += AT_ONCE) {
    const group = moves.slice(start, start + AT_ONCE)
    const vault = folders.get(group[0]!.vaultId)
    const moveGroup = async (vault: VaultFolder) => {
      const open = await openFolders(folders, vault, group)
      return group.map(move => open.has(dirname(move.from)) && open.has(dirname(move.to)) && moveIfKnown(vault, move))
    }
    moved.push(...(vault ? await vault.inTurn(() => moveGroup(vault)) : group.map(() => false)))
  }
  return moved
}

/** The folders of these files, old and new, in which this vault may write. New ones are made. */
async function openFolders(folders: VaultFolders, vault: VaultFolder, moves: PageMove[]): Promise<Set<string>> {
  const paths = new Map(moves.flatMap(({ from, to }) => [from, to]).map(path => [dirname(path), path]))
  const targets = new Set(moves.map(({ to }) => dirname(to)))
  const open = new Set<string>()
  for (const [folder, path] of paths) {
    try {
      await folders.forWriting(path, vault.id)
      if (targets.has(folder)) await createFolders(vault, folder)
      open.add(folder)
    } catch {
      // The writing that follows says why.
    }
  }
  return open
}

/** Synchronous, so that no other program comes between the look and the move. */
function moveIfKnown({ register }: VaultFolder, { from, to, updatedAt }: PageMove): boolean {
  try {
    const stats = lstatSync(from, { throwIfNoEntry: false })
    const { modified } = getTimestamps({ updatedAt })
    const isAsRecorded = modified !== undefined && stats && Math.abs(stats.mtimeMs - modified) < 1
    if (!isAsRecorded || !stats.isFile() || !register.isKnown(from, stats)) return false
    if (lstatSync(to, { throwIfNoEntry: false })) return false
    renameSync(from, to)
    register.registerRename(from, to)
    return true
  } catch {
    return false
  }
}
