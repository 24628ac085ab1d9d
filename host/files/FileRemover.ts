import { readdir, rmdir } from 'node:fs/promises'
import { basename, dirname, join, sep } from 'node:path'
import { FOLDER_CONFIG_FILE, ReservedPaths, type FileOutcome } from '@/shared/vaultFolder'
import { isMissing, outcomeOf } from './FileError'
import { isTemporaryFile, lstatIfThere, refuseIfMoved } from './replaceFile'
import type { VaultFolders } from './VaultFolders'

interface Removal {
  vaultId?: string
  filepath?: string | null
  /** Of a directory: the files in it that belong to deleted pages. */
  files?: readonly string[]
}

/** Files that nobody misses: our folder settings, and what file managers leave in directories. */
const droppings = [FOLDER_CONFIG_FILE, '.DS_Store', 'Thumbs.db', 'desktop.ini']

/** Moves files and folders to the system's trash. */
export class FileRemover {
  constructor(
    private readonly folders: VaultFolders,
    private readonly moveToTrash: (paths: string[]) => Promise<void>,
  ) {}

  /** A file that is gone already counts as removed. */
  trash({ vaultId, filepath }: Removal): Promise<FileOutcome> {
    if (!filepath) return Promise.resolve({ filepath: '' })
    return this.remove(filepath, vaultId, () => this.moveToTrash([filepath]))
  }

  /**
   * Moves a directory to the trash with `files`, which the person has agreed to delete. What other programs have put
   * into it stays, with the directory around it, and the watcher reports it.
   *
   * Otherwise the directory goes as a whole, from its own place: the trash brings it back there, and its pages are known
   * by their paths.
   */
  async trashFolder({ vaultId, filepath, files = [] }: Removal): Promise<FileOutcome> {
    if (!filepath) return { filepath: '' }
    const givenUp = new ReservedPaths(files)
    return this.remove(filepath, vaultId, async () => {
      const found = await listContents(filepath)
      const staying = found.filter(path => !mayGo(path, givenUp))
      // A directory in which something stays keeps its settings.
      const isLeft = (path: string) => staying.some(other => other.startsWith(dirname(path) + sep))
      const going = found.filter(path => givenUp.has(path) || !isLeft(path))
      if (going.length > 0) await this.moveToTrash(staying.length > 0 ? going : [filepath])
      await removeEmpty(filepath)
    })
  }

  /** What `trashFolder` would leave. A directory that cannot be read is listed with a separator at its end. */
  async listStaying({ filepath, files = [] }: Removal): Promise<string[]> {
    const givenUp = new ReservedPaths(files)
    const found = filepath ? await findAll(filepath) : []
    return found.flatMap(({ path, isDirectory, isClosed }) => {
      if (isDirectory) return isClosed ? path + sep : []
      return mayGo(path, givenUp) ? [] : path
    })
  }

  remove(filepath: string, vaultId: string | undefined, work: () => Promise<void>): Promise<FileOutcome> {
    return outcomeOf(filepath, async () => {
      const vault = await this.folders.forWriting(filepath, vaultId)
      await vault.inTurn(async () => {
        const stats = await lstatIfThere(filepath)
        if (!stats) refuseIfMoved(vault, filepath)
        else if (vault.register.isOtherFolder(filepath, stats)) return
        else await work()
        vault.register.registerDelete(filepath)
        for (const { path } of await findAll(filepath)) vault.register.onMissed(path)
      })
    })
  }
}

function mayGo(path: string, givenUp: ReservedPaths): boolean {
  const name = basename(path)
  return givenUp.has(path) || droppings.includes(name) || isTemporaryFile(name)
}

interface Found {
  path: string
  isDirectory: boolean
  /** A directory that cannot be read. It stays, since nobody knows what is in it. */
  isClosed: boolean
}

/** Everything in a directory, from the top down. */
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

/** The files at every depth, and directories that cannot be read. */
async function listContents(directory: string): Promise<string[]> {
  return (await findAll(directory)).flatMap(({ path, isDirectory, isClosed }) => (!isDirectory || isClosed ? path : []))
}

/** Removes the directories in which nothing is left, from the bottom up. */
async function removeEmpty(directory: string): Promise<void> {
  for (const { path, isDirectory, isClosed } of (await findAll(directory)).toReversed()) {
    if (!isDirectory || isClosed) continue
    await rmdir(path).catch((error: unknown) => {
      if (!['ENOTEMPTY', 'EEXIST'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error
    })
  }
}
