import type { Stats } from 'node:fs'
import { constants, copyFile, lstat, readFile, utimes } from 'node:fs/promises'
import { dirname } from 'node:path'
import {
  FileFailureCode,
  type AttachmentMove,
  type AttachmentWrite,
  type FileCopy,
  type FileOutcome,
} from '@/shared/vaultFolder'
import { FileError, isMissing, outcomeOf } from './FileError'
import { moveFile } from './moveFile'
import {
  createFolders,
  exists,
  getTimestamps,
  lstatIfThere,
  refuseIfMoved,
  replaceFile,
  replaceKeeping,
} from './replaceFile'
import type { VaultFolder, VaultFolders } from './VaultFolders'

/** Writes the files that belong to pages, byte for byte. */
export class AttachmentWriter {
  constructor(private readonly folders: VaultFolders) {}

  /** Another file that has the same name is kept beside it. A new attachment is not written where one lies already. */
  create({
    vaultId,
    filepath,
    content,
    updatedAt,
    formerTimes,
    isNew,
  }: Omit<AttachmentWrite, 'vaultId'> & { vaultId?: string }): Promise<FileOutcome> {
    return outcomeOf(filepath, async () => {
      const vault = await this.folders.forWriting(filepath, vaultId)
      return vault.inTurn(async () => {
        const bytes = typeof content === 'string' ? Buffer.from(content, 'base64') : Buffer.from(content)
        const current = isNew ? null : await lstatIfThere(filepath)
        const isForeign = current !== null && (await isSomeoneElses(vault, filepath, bytes, current, formerTimes))
        const times = getTimestamps({ updatedAt })
        const { isDone, keptCopy } = await replaceKeeping(filepath, isForeign, () =>
          replaceFile(vault, filepath, bytes, times, current),
        )
        if (!isDone) throw new FileError(FileFailureCode.UNAVAILABLE, 'Someone has just put another file there')
        return { keptCopy }
      })
    })
  }

  createBatch(attachments: AttachmentWrite[]): Promise<FileOutcome[]> {
    return Promise.all(attachments.map(attachment => this.create(attachment)))
  }

  /** Moves a file within the vault. A file that is not at its old path any more was moved by an earlier attempt. */
  move({ vaultId, from, to }: AttachmentMove): Promise<FileOutcome> {
    return outcomeOf(to, async () => {
      const vault = await this.folders.forWriting(to, vaultId)
      await this.folders.forWriting(from, vaultId)
      return vault.inTurn(async () => {
        // Another sync program may have brought the same picture there already.
        if (await exists(from)) return { keptCopy: await moveFile(vault, from, to, () => areAlike(from, to)) }
        refuseIfMoved(vault, from)
      })
    })
  }

  /** Copies files with their times, and never replaces an existing one. */
  copy(pairs: FileCopy[]): Promise<FileOutcome[]> {
    return Promise.all(
      pairs.map(({ from, to }) =>
        outcomeOf(to, async () => {
          if (!(await this.folders.mayRead(from))) {
            throw new FileError(FileFailureCode.OUTSIDE_VAULT, 'The file to copy was not chosen by the user')
          }
          const vault = await this.folders.forWriting(to)
          await vault.inTurn(async () => {
            await createFolders(vault, dirname(to))
            await copyFile(from, to, constants.COPYFILE_EXCL)
            const { atime, mtime } = await lstat(from)
            await utimes(to, atime, mtime)
            vault.register.registerFileWrite(to, await lstat(to))
          })
        }),
      ),
    )
  }
}

async function areAlike(one: string, other: string): Promise<boolean> {
  const stats = await Promise.all([one, other].map(lstatIfThere))
  if (!stats.every(status => status?.isFile()) || stats[0]!.size !== stats[1]!.size) return false
  const [bytes, otherBytes] = await Promise.all([readFile(one), readFile(other)])
  return bytes.equals(otherBytes)
}

/** After a restart the register does not know our files any more, and they are told by their time. */
async function isSomeoneElses(
  vault: VaultFolder,
  path: string,
  bytes: Buffer,
  stats: Stats,
  formerTimes: readonly (string | undefined)[] = [],
): Promise<boolean> {
  try {
    const isOurs = vault.register.isFileWrite(path, stats) || formerTimes.includes(stats.mtime.toISOString())
    return !isOurs && !bytes.equals(await readFile(path))
  } catch (error) {
    if (isMissing(error)) return false
    throw error
  }
}
