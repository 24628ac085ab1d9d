import { randomUUID } from 'node:crypto'
import { lstatSync, mkdirSync, renameSync, rmSync, utimesSync, type Stats } from 'node:fs'
import { access, chmod, copyFile, constants, lstat, rm, utimes, writeFile } from 'node:fs/promises'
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

/** Milliseconds. */
export interface Timestamps {
  created?: number
  modified?: number
}

export function getTimestamps({ createdAt, updatedAt }: Pick<FileMetadata, 'createdAt' | 'updatedAt'>): Timestamps {
  return { created: timeOf(createdAt), modified: timeOf(updatedAt) }
}

/**
 * Writes beside the old file and puts it in its place in one step, so that nobody ever sees half a page. `basis` is the
 * file as the caller knows it, null for none: when it is another by now, nothing is written and the answer is false.
 */
export async function replaceFile(
  vault: VaultFolder,
  path: string,
  data: string | Uint8Array,
  times: Timestamps = {},
  basis?: Stats | null,
): Promise<boolean> {
  const temporary = join(dirname(path), temporaryStart + randomUUID() + temporaryEnd)
  try {
    await createFolders(vault, dirname(path), times)
    await writeFile(temporary, data, { flag: 'wx' })
    await keepMode(path, temporary)
    await setTimestamps(temporary, times, 'could not set timestamps for file')
    const stats = await lstat(temporary)

    // Without a pause after it: the watcher shall meet only what the register knows.
    const isDone = renameOver(temporary, path, basis)
    if (isDone) vault.register.registerFileWrite(path, stats)
    else await rm(temporary)
    return isDone
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined)
    throw error
  }
}

/** False when the target is no longer what it was. Nobody can write there between the look and the step. */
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
 * For a file whose text is right already. False when it is no longer what it was: it would pass for ours. Nobody can write
 * there between the look and the step.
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
 * For what is not there. Others may just have moved it, and made anew in its old place it would be in two. So this
 * fails, and whoever asks again knows more then.
 */
export function refuseIfMoved({ presence, register }: VaultFolder, path: string): void {
  if (presence.isBlank || !register.mayHaveMoved(path)) return
  throw new FileError(FileFailureCode.UNAVAILABLE, 'Someone has just moved or deleted it')
}

/** Never the vault's own folder: where it is missing, its disk is. */
export async function createFolders(vault: VaultFolder, path: string, times: Timestamps = {}): Promise<void> {
  if (path === vault.path || (await exists(path))) return
  refuseIfMoved(vault, path)
  await createFolders(vault, dirname(path), times)
  makeFolder(vault, path)
  await setTimestamps(path, times, 'could not set timestamps for dir')
  vault.register.registerFileWrite(path, lstatSync(path))
}

/** In one step with its registration, or the watcher could take it for somebody else's. */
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
 * Does what replaces a file. One of someone else's is kept under the next free name for its owner to find, but only when
 * it really goes: a write that fails is repeated, and would leave a copy each time.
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

/** Under the next free name; `create` has to refuse one that is taken. */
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

export async function lstatIfThere(path: string): Promise<Stats | null> {
  return lstat(path).catch((error: unknown) => {
    if (isMissing(error)) return null
    throw error
  })
}

/**
 * Some network disks refuse it, and so does every file that someone else owns. The text counts more: with the time of
 * its write a file is only read once more at the next start.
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

/** A file that its owner has locked against writing stays as it is, though its folder would let it be replaced. */
async function keepMode(path: string, replacement: string): Promise<void> {
  const stats = await lstat(path).catch(() => null)
  if (!stats?.isFile()) return
  await access(path, constants.W_OK)
  await chmod(replacement, stats.mode)
}

function timeOf(text: string | undefined): number | undefined {
  const time = text === undefined ? NaN : Date.parse(text)
  return Number.isNaN(time) ? undefined : time
}
