import { atMost } from '@/shared/timing/atMost'
import {
  EntityKind,
  type FileOutcome,
  type ForeignText,
  type LateEvent,
  type VaultFileChange,
  type VaultFileWrite,
} from '@/shared/vaultFolder'
import { writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { isMissing, outcomeOf } from './FileError'
import { parseFileContent } from './frontMatter'
import { FormerFile } from './FormerFile'
import { mergeVaultFile } from './mergeVaultFile'
import { moveFile } from './moveFile'
import { readStoredFile, type StoredFile } from './readVaultFile'
import {
  createFolders,
  exists,
  getTimestamps,
  keepBeside,
  refuseIfMoved,
  replaceFile,
  replaceKeeping,
  touchFile,
} from './replaceFile'
import type { VaultFolder, VaultFolders } from './VaultFolders'

type WriteRecord = (vault: VaultFolder, path: string, record: VaultFileWrite) => Promise<Partial<FileOutcome>>

/** Files written at the same time: more would run out of open files. */
const BATCH_SIZE = 100

/** Milliseconds for which the application's end waits for a network drive. */
const LONGEST_END = 3000

/**
 * Writes the files of pages and events. Other programs work on the same files, so each file is read again right before
 * it is replaced. Their keys in the header stay. If they have changed the text, nothing is written: the answer is that text,
 * which the database joins with the page. Where it won't, the text is kept as "Trip 1.md" beside the file.
 */
export class PageWriter {
  private readonly looksBack = new Map<FormerFile, Promise<void>>()
  /** The database has ended, and hears of nothing any more. */
  private isEnding = false

  constructor(
    private readonly folders: VaultFolders,
    private readonly tell: (event: LateEvent) => void,
    private readonly logError: (error: unknown) => void,
  ) {}

  /** Resolves when all replaced files have been checked for text that came late. */
  async finish(): Promise<void> {
    this.isEnding = true
    for (const former of this.looksBack.keys()) former.hasten()
    const looks = Promise.all(this.looksBack.values())
    const mayBeSilent = this.folders.list().some(({ isOnNetwork }) => isOnNetwork)
    await (mayBeSilent ? atMost(LONGEST_END, looks) : looks)
  }

  /** The file may be there already, for example from before a crash. */
  create(record: VaultFileWrite): Promise<FileOutcome> {
    return this.inVault(record, (vault, path) => this.write(vault, path, record))
  }

  createBatch(records: VaultFileWrite[]): Promise<FileOutcome[]> {
    return this.writeInGroups(records, (vault, path, record) => this.write(vault, path, record))
  }

  update(change: VaultFileChange): Promise<FileOutcome> {
    const record = changedRecord(change)
    return this.inVault(record, (vault, path) => this.rewrite(vault, path, record, change.oldObj))
  }

  /** Of different pages, such as those of a folder that is archived. */
  updateBatch(changes: VaultFileChange[]): Promise<FileOutcome[]> {
    const records = changes.map(changedRecord)
    const before = new Map(records.map((record, index) => [record, changes[index]!.oldObj]))
    return this.writeInGroups(records, (vault, path, record) => this.rewrite(vault, path, record, before.get(record)!))
  }

  private inVault(
    { filepath, vaultId }: VaultFileWrite,
    work: (vault: VaultFolder, path: string) => Promise<Partial<FileOutcome>>,
  ): Promise<FileOutcome> {
    if (!filepath) return Promise.resolve({ filepath: '' })
    return outcomeOf(filepath, async () => {
      const vault = await this.folders.forWriting(filepath, vaultId)
      return vault.inTurn(() => insist(() => work(vault, filepath)))
    })
  }

  private async writeInGroups(records: VaultFileWrite[], write: WriteRecord): Promise<FileOutcome[]> {
    const outcomes: FileOutcome[] = []
    for (let start = 0; start < records.length; start += BATCH_SIZE) {
      outcomes.push(...(await this.writeGroup(records.slice(start, start + BATCH_SIZE), write)))
    }
    return outcomes
  }

  private async writeGroup(records: VaultFileWrite[], write: WriteRecord): Promise<FileOutcome[]> {
    const vault = this.folders.get(records[0]?.vaultId ?? '')
    const writeAll = () =>
      Promise.all(
        records.map(record => {
          const path = record.filepath ?? ''
          return outcomeOf(path, async () => {
            if (!path) return
            const vault = await this.folders.forWriting(path, record.vaultId)
            return insist(() => write(vault, path, record))
          })
        }),
      )
    return vault ? vault.inTurn(writeAll) : writeAll()
  }

  /**
   * A renamed page is first rewritten at its old path and then moved, so there is never a second file of it, nor none.
   */
  private async rewrite(
    vault: VaultFolder,
    path: string,
    record: VaultFileWrite,
    before: VaultFileWrite,
  ): Promise<Partial<FileOutcome>> {
    const oldPath = before.filepath ?? path
    if (oldPath === path) return this.write(vault, path, record, before)

    await this.folders.forWriting(oldPath, vault.id)
    if (!(await exists(oldPath))) {
      refuseIfMoved(vault, oldPath)
      return this.write(vault, path, record, before)
    }

    const written = await this.write(vault, oldPath, record, before)
    if (written.unread !== undefined) return written
    const keptCopy = await moveFile(vault, oldPath, path, async () => {
      const target = await readIfThere(path)
      return !target || !holdsText(target) || [record.content, before.content].includes(target.content)
    })
    return { ...written, ...(keptCopy && { keptCopy }) }
  }

  private async write(
    vault: VaultFolder,
    path: string,
    record: VaultFileWrite,
    before?: VaultFileWrite,
  ): Promise<Partial<FileOutcome>> {
    const times = getTimestamps({ ...before?.metadata, ...record.metadata })
    for (;;) {
      const current = await readIfThere(path)
      if (!current) refuseIfMoved(vault, path)
      const merged = mergeVaultFile(record, before, current && { ...current, ...stateIn(vault, path, current) })
      // With the record's time the file would pass for known at the next start, and its new lines would not be read.
      if (merged.text === current?.text) {
        // Nothing is written, so the system tells nothing.
        if (merged.holdsNews) vault.register.registerMiss(path)
        if (merged.holdsNews || touchFile(vault, path, times, current.stats)) return {}
        continue
      }
      const text = !current && this.folders.marked.has(record.id ?? '') ? `\uFEFF${merged.text}` : merged.text
      const isUnread = merged.isUnread && holdsText(current)
      if (isUnread && isTakenIn(record, before)) return { unread: foreignTextOf(current!) }
      const former = current && (await FormerFile.open(path, current.stats))
      const { isDone, keptCopy } = await replaceKeeping(path, isUnread, () =>
        replaceFile(vault, path, text, merged.holdsNews ? {} : times, current?.stats ?? null),
      ).catch(async (error: unknown) => {
        await former?.close()
        throw error
      })
      if (!isDone) {
        await former?.close()
        continue
      }
      // Who has just emptied the file had read what it said before.
      const read = holdsText(current) ? current : before
      if (former) this.lookBack(vault, record, former, read?.content ?? '')

      // The file now has lines of another program that the database does not know: the watcher is to report it.
      if (merged.holdsNews) vault.register.expectNews(path)
      return { keptCopy }
    }
  }

  /**
   * What another program still writes into the old file after it was replaced is told, and the database joins it with the
   * page, from what that program had read (`before`). Where nobody does, it is kept as a copy beside the new file.
   */
  private lookBack(vault: VaultFolder, record: VaultFileWrite, former: FormerFile, before: string): void {
    const { id, kind, filepath } = record
    const path = filepath ?? ''
    const keepLateText = async () => {
      const text = await former.readLateText()
      if (!text?.trim()) return
      const isPage = id !== undefined && kind === EntityKind.DOCUMENT
      if (isPage && !this.isEnding && (await exists(path))) {
        const { content } = parseFileContent(text.replace(/^\uFEFF/, ''))
        const written = { text: content, updatedAt: Date.now(), changedAt: Date.now() }
        return this.tell({ event: 'late', entity: 'document', path, data: { vaultId: vault.id, id, before, written } })
      }
      await createFolders(vault, dirname(path))
      // Synchronous: an empty file that appears for a moment can be removed by another program.
      await keepBeside(path, free => Promise.resolve(writeFileSync(free, text, { flag: 'wx' })))
    }
    const look = keepLateText()
      .catch(this.logError)
      .finally(() => this.looksBack.delete(former))
    this.looksBack.set(former, look)
    for (const older of [...this.looksBack.keys()].slice(0, -BATCH_SIZE)) older.hasten()
  }
}

function changedRecord({ mods, oldObj }: VaultFileChange): VaultFileWrite {
  return { ...mods, vaultId: oldObj.vaultId, filepath: mods.filepath ?? oldObj.filepath }
}

/** Many programs empty a file before they write it anew. Such a file has nothing to keep. */
function holdsText(file: StoredFile | null): boolean {
  return file?.text.trim() !== ''
}

/** Whether the database will join a text of others with the record. Files of events are never read. */
function isTakenIn({ kind, keepsNoCopy }: VaultFileWrite, before: VaultFileWrite | undefined): boolean {
  return kind === EntityKind.DOCUMENT && (before ? typeof before.content === 'string' : keepsNoCopy === true)
}

function foreignTextOf({ content, stats }: StoredFile): ForeignText {
  return { text: content, updatedAt: Math.round(stats.mtimeMs), changedAt: Math.floor(stats.ctimeMs) }
}

/** Starts over when another program removes the file in the middle of the work. */
async function insist<Result>(work: () => Promise<Result>, attempts = 3): Promise<Result> {
  try {
    return await work()
  } catch (error) {
    if (attempts <= 1 || !isMissing(error)) throw error
    return insist(work, attempts - 1)
  }
}

function stateIn({ register }: VaultFolder, path: string, { stats }: StoredFile) {
  return {
    isReported: !register.has(path) || register.isKnown(path, stats),
  }
}

async function readIfThere(path: string): Promise<StoredFile | null> {
  try {
    return await readStoredFile(path)
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}
