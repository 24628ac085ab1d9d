import { randomUUID } from 'node:crypto'
import { existsSync, lstatSync, mkdirSync, renameSync, rmSync, utimesSync, type Stats } from 'node:fs'
import { access, chmod, chown, copyFile, constants, lstat, rm, utimes, writeFile } from 'node:fs/promises'
import { dirname, join, parse, sep } from 'node:path'
import { FileFailureCode, pathCandidates, type FileMetadata } from '@/shared/vaultFolder'
import { scopedLogger } from '../log/scopedLogger'
import { describeFailure, FileError, isMissing } from './FileError'
import type { VaultFolder } from './VaultFolders'

const log = scopedLogger('FileWriterBase')
const temporaryStart = '.velnor-'
const temporaryEnd = '.tmp'

/** Half-written files: the watcher and the listings pass them over. */
export function isTemporaryFile(name: string): boolean {
  return name.startsWith(temporaryStart) && name.endsWith(temporaryEnd)
}

export function makeTemporaryPath(folder: string): string {
  return join(folder, temporaryStart + randomUUID() + temporaryEnd)
}

/** Milliseconds. */
export interface Timestamps {
  created?: number
  modified?: number
}

export function getTimestamps({ createdAt, updatedAt }: Pick<FileMetadata, 'createdAt' | 'updatedAt'>): Timestamps {
  return { created: timeOf(createdAt), modified: timeOf(updatedAt) }
}

/**
 * Writes a temporary file and renames it over the old one, so that nobody ever reads half a page, also after a power
 * cut. `basis` is the old file as the caller has read it, or null when there was none. If another program has changed
 * the file since, nothing is written and the answer is false.
 */
export async function replaceFile(
  vault: VaultFolder,
  path: string,
  data: string | Uint8Array,
  times: Timestamps = {},
  basis?: Stats | null,
): Promise<boolean> {
  const temporary = makeTemporaryPath(dirname(path))
  try {
    await createFolders(vault, dirname(path), times)
    await writeFile(temporary, data, { flag: 'wx' })
    await keepMode(path, temporary)
    await setTimestamps(temporary, times, 'could not set timestamps for file')
    const stats = await lstat(temporary)

    // Nothing may be awaited between these two, or the watcher could find the new file before it is registered.
    const isDone = renameOver(temporary, path, basis)
    if (isDone) vault.register.registerFileWrite(path, stats)
    else await rm(temporary)
    return isDone
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined)
    throw error
  }
}

/** False when another program has changed the target. Synchronous, so that it cannot do so between check and rename. */
export function renameOver(from: string, to: string, basis?: Stats | null): boolean {
  if (basis !== undefined && !isStill(to, basis)) return false
  renameSync(from, to)
  return true
}

function isStill(path: string, basis: Stats | null): boolean {
  const now = lstatSync(path, { throwIfNoEntry: false })
  if (!now || !basis) return !now && !basis
  return now.ino === basis.ino && now.mtimeMs === basis.mtimeMs && now.size === basis.size
}

/**
 * Sets the times of a file whose text is right already. False when another program has changed it since `basis`: with
 * our times its new text would pass for known. Synchronous for the same reason as `renameOver`.
 */
export function touchFile(vault: VaultFolder, path: string, times: Timestamps, basis: Stats): boolean {
  if (!isStill(path, basis)) return false
  try {
    if (times.modified !== undefined) utimesSync(path, times.modified / 1000, times.modified / 1000)
  } catch (error) {
    if (isMissing(error)) throw error
  }
  vault.register.registerFileWrite(path, lstatSync(path))
  return true
}

/**
 * Called when nothing is at a path that is to be written. If another program has just moved "Trip.md" away, writing it
 * again would leave two files of one page. So the write fails, and is repeated when the database has heard of the move.
 */
export function refuseIfMoved({ presence, register }: VaultFolder, path: string): void {
  if (presence.isBlank || !register.mayHaveMoved(path)) return
  throw new FileError(FileFailureCode.UNAVAILABLE, 'Someone has just moved or deleted it')
}

/** Never makes the vault's own folder: when that is missing, its disk is probably not connected. */
export async function createFolders(vault: VaultFolder, path: string, times: Timestamps = {}): Promise<void> {
  // Synchronous: another page may make the same folder now, which would then look as if somebody had taken it away.
  if (path === vault.path || existsSync(path)) return
  refuseIfMoved(vault, path)
  await createFolders(vault, dirname(path), times)
  makeFolder(vault, path)
  await setTimestamps(path, times, 'could not set timestamps for dir')
  vault.register.registerFileWrite(path, lstatSync(path))
}

/** Synchronous, so that the watcher never finds a folder that is not registered yet. */
function makeFolder({ register }: VaultFolder, path: string): void {
  try {
    mkdirSync(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') {
      const { code } = describeFailure(error)
      throw code === FileFailureCode.NO_ACCESS ? new FileError(code, 'parent dir is not writable') : error
    }
  }
  register.registerFileWrite(path, lstatSync(path))
}

/**
 * Runs `replace`, and keeps the replaced file under the next free name if its text is somebody else's. The copy is
 * removed again when `replace` fails: failed writes are repeated, and would leave a copy each time.
 */
export async function replaceKeeping(
  path: string,
  isSomeoneElses: boolean,
  replace: () => Promise<boolean>,
): Promise<{ isDone: boolean; keptCopy?: string }> {
  if (!isSomeoneElses) return { isDone: await replace() }
  const copy = await keepBeside(path, free => copyFile(path, free, constants.COPYFILE_EXCL))
  const asCopied = await lstat(copy)
  let isDone = false
  try {
    isDone = await replace()
  } finally {
    if (!isDone && isStill(copy, asCopied)) rmSync(copy)
  }
  return isDone ? { isDone, keptCopy: copy } : { isDone }
}

/** Creates a file under the next free name, such as "Trip 1.md". `create` has to fail for a name that is taken. */
export async function keepBeside(path: string, create: (free: string) => Promise<void>): Promise<string> {
  const { dir, name, ext } = parse(path)
  const candidates = pathCandidates(join(dir, name), ext, sep)
  candidates.next()
  for (;;) {
    const copy = candidates.next().value
    try {
      await create(copy)
      return copy
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}

export async function exists(path: string): Promise<boolean> {
  return (await lstatIfThere(path)) !== null
}

/** What cannot be read, as in a folder that others have closed, is not gone. */
export async function isGone(path: string): Promise<boolean> {
  return !(await exists(path).catch(() => true))
}

export async function lstatIfThere(path: string): Promise<Stats | null> {
  return lstat(path).catch((error: unknown) => {
    if (isMissing(error)) return null
    throw error
  })
}

/**
 * Failures are only logged. Network disks can refuse to set times, and so do files of another owner. All that follows
 * is that the file is read once more at the next start.
 */
async function setTimestamps(path: string, times: Timestamps, refusal: string): Promise<void> {
  await tryToSetTimestamps(path, times).catch((error: unknown) => {
    if (isMissing(error)) throw error
    log.error(refusal, error)
  })
}

/** macOS moves the birth time back with an earlier modification time; Linux and Windows keep their own. */
async function tryToSetTimestamps(path: string, { created, modified }: Timestamps): Promise<void> {
  if (modified === undefined) return
  const { birthtimeMs } = await lstat(path)
  if (process.platform === 'darwin' && created !== undefined && created < birthtimeMs) {
    await utimes(path, created / 1000, created / 1000)
  }
  await utimes(path, modified / 1000, modified / 1000)
}

/**
 * Copies the file's group and permissions, by which others may have it too. Fails for a read-only file, which a rename
 * would replace all the same.
 */
async function keepMode(path: string, replacement: string): Promise<void> {
  const stats = await lstat(path).catch(() => null)
  if (!stats?.isFile()) return
  await access(path, constants.W_OK)
  // Refused for a group that this person does not belong to.
  await chown(replacement, -1, stats.gid).catch(() => undefined)
  await chmod(replacement, stats.mode)
}

function timeOf(text: string | undefined): number | undefined {
  const time = text === undefined ? NaN : Date.parse(text)
  return Number.isNaN(time) ? undefined : time
}
