import { realpath } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { isBelow, isReallyBelow } from './VaultFolders'

/** Whether a file lies among the system's temporary ones, and not only a link to it. */
export async function isTemporary(path: string): Promise<boolean> {
  const folders = [tmpdir(), await realpath(tmpdir())]
  // The disk is asked about no other path: on Windows one can name a stranger's computer.
  return folders.some(folder => isBelow(path, folder)) && isReallyBelow(path, tmpdir())
}
