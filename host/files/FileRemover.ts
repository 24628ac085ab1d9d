import { renameSync } from 'node:fs'
import { readdir, rmdir } from 'node:fs/promises'
import { basename, dirname, join, sep } from 'node:path'
import { FOLDER_CONFIG_FILE, pathCandidates, ReservedPaths, type FileOutcome } from '@/shared/vaultFolder'
import { isMissing, outcomeOf } from './FileError'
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
      const found = await listContents(filepath)
      const staying = found.filter(path => !mayGo(path, givenUp))
      // The settings of a folder stay with it.
      const isLeft = (path: string) => staying.some(other => other.startsWith(dirname(path) + sep))
      const going = found.filter(path => givenUp.has(path) || !isLeft(path))
      if (going.length > 0)
        await (staying.length > 0 ? this.moveToTrash(going) : this.trashWhole(vault, filepath, givenUp))
      await removeEmpty(filepath)
    })
  }

  /** What would stay of a directory. One that cannot be read ends in a separator, since what is in it stays. */
  async listStaying({ filepath, files = [] }: Removal): Promise<string[]> {
    const givenUp = new ReservedPaths(files)
    const found = filepath ? await findAll(filepath) : []
    return found.flatMap(({ path, isDirectory, isClosed }) => {
      if (isDirectory) return isClosed ? path + sep : []
      return mayGo(path, givenUp) ? [] : path
    })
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
        for (const { path } of await findAll(filepath)) vault.register.onMissed(path)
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
      for (const path of await listContents(aside)) {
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

interface Found {
  path: string
  isDirectory: boolean
  /** Nobody knows what lies in it, so it stays. */
  isClosed: boolean
}

/** From the top down. What has just gone is left out. */
async function findAll(path: string): Promise<Found[]> {
  try {
    const entries = await readdir(path, { withFileTypes: true })
    const inside = entries.map(async entry => {
      const inner = join(path, entry.name)
      return entry.isDirectory() ? findAll(inner) : [{ path: inner, isDirectory: false, isClosed: false }]
    })
    return [{ path, isDirectory: true, isClosed: false }, ...(await Promise.all(inside)).flat()]
  } catch (error) {
    return isMissing(error) ? [] : [{ path, isDirectory: true, isClosed: true }]
  }
}

/** All but directories, at every depth, and those directories that cannot be read. */
async function listContents(directory: string): Promise<string[]> {
  return (await findAll(directory)).flatMap(({ path, isDirectory, isClosed }) => (!isDirectory || isClosed ? path : []))
}

/** From the bottom up. A directory in which something is stays. */
async function removeEmpty(directory: string): Promise<void> {
  for (const { path, isDirectory, isClosed } of (await findAll(directory)).toReversed()) {
    if (!isDirectory || isClosed) continue
    await rmdir(path).catch((error: unknown) => {
      if (!['ENOTEMPTY', 'EEXIST'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error
    })
  }
}
