import { renameSync } from 'node:fs'
import { readdir, rmdir } from 'node:fs/promises'
import { basename, dirname, join, sep } from 'node:path'
import { FOLDER_CONFIG_FILE, pathCandidates, ReservedPaths, type FileOutcome } from '@/shared/vaultFolder'
import { outcomeOf } from './FileError'
import { createFolders, exists, isTemporaryFile, lstatIfThere, refuseIfMoved } from './replaceFile'
import type { VaultFolder, VaultFolders } from './VaultFolders'

interface Removal {
  vaultId?: string
  filepath?: string | null
  /** Of a directory: all in it that may go. */
  files?: readonly string[]
}

/** What a folder's settings and the systems' file managers leave in every directory. */
const droppings = [FOLDER_CONFIG_FILE, '.DS_Store', 'Thumbs.db', 'desktop.ini']

/** Moves files and folders to the system's trash. */
export class FileRemover {
  constructor(
    private readonly folders: VaultFolders,
    private readonly moveToTrash: (paths: string[]) => Promise<void>,
  ) {}

  /** What is no longer there counts as removed. */
  trash({ vaultId, filepath }: Removal): Promise<FileOutcome> {
    if (!filepath) return Promise.resolve({ filepath: '' })
    return this.remove(filepath, vaultId, () => this.moveToTrash([filepath]))
  }

  /**
   * A directory goes with the files that were given up. Others can put something into it until the last moment: that stays,
   * and the directory with it, and whoever watches the vault is told.
   */
  async trashFolder({ vaultId, filepath, files = [] }: Removal): Promise<FileOutcome> {
    if (!filepath) return { filepath: '' }
    const givenUp = new ReservedPaths(files)
    return this.remove(filepath, vaultId, async vault => {
      const found = await listFiles(filepath)
      const staying = found.filter(path => !mayGo(path, givenUp))
      // The settings of a folder stay with it.
      const isLeft = (path: string) => staying.some(other => other.startsWith(dirname(path) + sep))
      const going = found.filter(path => givenUp.has(path) || !isLeft(path))
      if (going.length > 0)
        await (staying.length > 0 ? this.moveToTrash(going) : this.trashWhole(vault, filepath, givenUp))
      await removeEmpty(filepath)
    })
  }

  /** What would stay of a directory. */
  async listStaying({ filepath, files = [] }: Removal): Promise<string[]> {
    const givenUp = new ReservedPaths(files)
    return (await listFiles(filepath ?? '')).filter(path => !mayGo(path, givenUp))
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
        for (const path of await listAll(filepath)) vault.register.onMissed(path)
      })
    })
  }

  /**
   * In one piece, as a person would take it out of the trash again. Under another name nobody puts anything into it after
   * the last look.
   */
  private async trashWhole(vault: VaultFolder, directory: string, givenUp: ReservedPaths): Promise<void> {
    const aside = await findFree(`${directory} (deleted)`)
    moveEntry(vault, directory, aside)
    try {
      for (const path of await listFiles(aside)) {
        const place = directory + path.slice(aside.length)
        if (mayGo(place, givenUp)) continue
        await createFolders(vault, dirname(place))
        moveEntry(vault, path, await findFree(place))
      }
      await this.moveToTrash([aside])
      vault.register.registerDelete(aside)
    } catch (error) {
      if (!(await exists(directory))) moveEntry(vault, aside, directory)
      throw error
    }
  }
}

function mayGo(path: string, givenUp: ReservedPaths): boolean {
  const name = basename(path)
  return givenUp.has(path) || droppings.includes(name) || isTemporaryFile(name)
}

/** In one step: the watcher must not look while the register names another place than the disk. */
function moveEntry({ register }: VaultFolder, from: string, to: string): void {
  renameSync(from, to)
  register.registerRename(from, to)
}

async function findFree(path: string): Promise<string> {
  for (const free of pathCandidates(path, '', sep)) if (!(await exists(free))) return free
  throw new Error('There is always another number')
}

/** All but directories, at every depth. */
async function listFiles(directory: string): Promise<string[]> {
  const entries = await readdir(directory, { withFileTypes: true, recursive: true })
  return entries.flatMap(entry => (entry.isDirectory() ? [] : join(entry.parentPath, entry.name)))
}

/** What is left, from the top down. */
async function listAll(path: string): Promise<string[]> {
  if (!(await lstatIfThere(path))?.isDirectory()) return []
  const names = await readdir(path, { recursive: true })
  return [path, ...names.map(name => join(path, name)).sort()]
}

/** From the bottom up. A directory in which something is stays. */
async function removeEmpty(directory: string): Promise<void> {
  if (!(await exists(directory))) return
  for (const entry of await readdir(directory, { withFileTypes: true })) {
    const path = join(directory, entry.name)
    if (entry.isDirectory()) await removeEmpty(path)
  }
  await rmdir(directory).catch((error: unknown) => {
    if (!['ENOTEMPTY', 'EEXIST'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error
  })
}
