import { sortBy } from 'lodash-es'
import { FileType } from '@/shared/constants'
import type { FolderEntry } from '@/shared/vaultFolder'
import type { PathHistory } from './PathHistory'
import { isOld } from './RecentHolders'

/** Milliseconds. By then the other program has seen on both devices what has moved. */
const PATIENCE = 11_000
/** Milliseconds. What comes back once more then waits again. */
const FORGOTTEN_AFTER = 60_000

/**
 * Files that another program may take away again. It may mirror the folder of this device and that of another one. It then
 * brings back a file that has just been moved here, or brings one from where it lay on the other device for a moment. Such a
 * file is no new page.
 */
export class WaitingFiles {
  private readonly waiting = new Map<string, { entry: FolderEntry; since: number }>()

  constructor(private readonly history: PathHistory) {}

  /**
   * Leaves out files and folders that the other program will probably remove again, and what folders lie in these. A folder
   * comes when a file in it does. What is still there after a while stays.
   */
  withoutWaiting(entries: FolderEntry[], isStored: (path: string) => boolean): FolderEntry[] {
    for (const [path, { since }] of this.waiting) if (isOld(since)) this.waiting.delete(path)
    const left = new Map(
      entries.flatMap(entry => (isStored(entry.filepath) || !this.waits(entry) ? [[entry.filepath, entry]] : [])),
    )
    for (const entry of sortBy([...left.values()], 'filepath').filter(({ isFile }) => !isFile)) {
      const isInWaiting = this.waiting.has(entry.dir) && !left.has(entry.dir) && !isStored(entry.dir)
      if (isInWaiting && !isStored(entry.filepath) && this.awaits(entry)) left.delete(entry.filepath)
    }
    for (const { dir } of left.values()) {
      for (let folder = this.waiting.get(dir); folder && !isStored(folder.entry.filepath);) {
        left.set(folder.entry.filepath, folder.entry)
        folder = this.waiting.get(folder.entry.dir)
      }
    }
    // A page may show a picture that has got its former name again.
    for (const entry of entries) if (entry.filetype === FileType.ATTACHMENT) left.set(entry.filepath, entry)
    return [...left.values()]
  }

  /**
   * Whether somebody has copied the file of a record there. Where the file of a page lay until lately, it is rather that
   * page, brought back by another sync program. And if the page had changed before, the file comes from another device.
   */
  isCopy(path: string): boolean {
    const waiting = this.waiting.get(path)
    if (!waiting || isOld(waiting.since) || this.history.holderOf(path)) return false
    return waiting.since < this.history.heldUntil(Date.parse(waiting.entry.updatedAt ?? ''))
  }

  /**
   * The record whose file lay there until lately, for a file that has been there again for so long that the other program
   * will leave it.
   */
  holderOfReturned(path: string): string | undefined {
    const { since = Infinity } = this.waiting.get(path) ?? {}
    return Date.now() - since < PATIENCE ? undefined : this.history.holderOf(path, since)
  }

  /**
   * Notes a file that another program has put in place of a record's, which may belong to a record that is yet to come from
   * the cloud. Answers whether to wait for that.
   */
  awaits(entry: FolderEntry): boolean {
    const known = this.waiting.get(entry.filepath)
    // The clock can have been set back meanwhile.
    const since = known && Math.abs(Date.now() - known.since) < FORGOTTEN_AFTER ? known.since : Date.now()
    this.waiting.set(entry.filepath, { entry, since })
    return Date.now() - since < PATIENCE
  }

  get hasWaiting(): boolean {
    return [...this.waiting.values()].some(({ since }) => Date.now() - since < PATIENCE)
  }

  private waits(entry: FolderEntry): boolean {
    const { filepath, updatedAt = '', isFile } = entry
    const isKnown = this.history.holderOf(filepath) || (isFile && this.history.knows(Date.parse(updatedAt)))
    return Boolean(isKnown) && this.awaits(entry)
  }
}
