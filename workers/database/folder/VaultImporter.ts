import { EntityType } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import { createTurns } from '@/shared/timing'
import { folderOf, type FolderEntry } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import type { VaultDatabase } from '../databases/VaultDatabase'
import { copyFiles } from './copyFiles'
import { deleteMissing, deleteRecords } from './deleteMissing'
import { DeviceLoader } from './DeviceLoader'
import { findChanges, isAsStored } from './findChanges'
import { findMoves } from './findMoves'
import { followImages } from './followImages'
import { followOwedWrites } from './followOwedWrites'
import { importFolders, indexAttachments } from './importFolders'
import { importPages, prepareConverters } from './importPages'
import type { ImportProgress, SkippedFile } from './ImportProgress'
import type { ImportTools } from './ImportTools'
import { noteComparison, readLastComparison } from './lastComparison'
import { findNewPath, followMoves, moveRecords, type Move } from './moveRecords'
import { reasonOf } from './skipReasons'
import { findStoredFiles, readStoredFiles, type StoredFiles, type StoredPage } from './StoredFiles'
import { takeUpFiles } from './takeUpFiles'
import { withoutLeftFiles } from './withoutLeftFiles'

export interface ImportOptions {
  /** The records are new and their files are copied into the vault; else they mirror files that lie in it. */
  copy: boolean
  /** Files in one request to the host. */
  batchSize: number
}

/** What others did in a vault folder. */
export interface WatchedChanges {
  /** In their order. */
  moves: Move[]
  /** New or changed, whatever their times say. */
  entries: FolderEntry[]
  removed: string[]
}

const MOST_LOOKS = 10

/** Brings files into one vault's database. Its runs follow one another. */
export class VaultImporter {
  private readonly tools: ImportTools
  private readonly copy: boolean
  private readonly inTurn = createTurns()
  /** Others and we were at work in the same place at the same time, or what they did could not be followed. */
  hasCrossed = false

  constructor(
    private readonly context: WorkerContext,
    readonly vault: Vault,
    private readonly reporter: ImportProgress,
    { copy = false, batchSize = 50 }: Partial<ImportOptions> = {},
  ) {
    this.copy = copy
    this.tools = { context, vault, reporter, batchSize, loader: new DeviceLoader(context) }
  }

  /** One file or a whole tree: the vault's own folder on its first load. */
  importUsingFilepath(path: string, { copy = this.copy }: Partial<ImportOptions> = {}): Promise<void> {
    if (copy) return this.importUsingMultipleFilepaths([path])
    return this.run(async () => {
      const { loader } = this.tools
      prepareConverters(this.tools)
      const entries = (await loader.isDir(path)) ? await loader.listDir(path) : [await loader.parseFilepath(path)]
      const found = entries?.filter(entry => entry !== null) ?? []
      await this.importEntries(found, await readStoredFiles(this.context, this.vault.id), (page, entry) =>
        isAsStored(page, entry),
      )
      if (entries && path === this.vault.filepath) await noteComparison(this.database, found)
    })
  }

  /** What the user chose or dropped. It is copied into the vault, or into a folder of it. */
  importUsingMultipleFilepaths(paths: string[], folderId?: string | null): Promise<void> {
    return this.run(() => copyFiles(this.tools, paths, folderId))
  }

  /** The vault has just got its folder, or its records. What has no file yet was deleted by nobody. */
  takeUpFolder(): Promise<void> {
    return this.run(async () => {
      const { filepath, id } = this.vault
      const entries = filepath ? await this.tools.loader.listDir(filepath) : null
      if (!entries) return
      await takeUpFiles(this.tools, entries)
      await this.importEntries(entries, await readStoredFiles(this.context, id), isAsStored)
      await noteComparison(this.database, entries)
    })
  }

  /** What was changed in the vault's folder while nobody watched. An absent folder changes nothing. */
  importChanges(): Promise<void> {
    return this.run(() => this.compareAll())
  }

  /** Moves first, so that the rest finds its folders; deletions last, since a file may only have moved. */
  importWatched(changes: WatchedChanges): Promise<void> {
    return this.run(async () => {
      const { moves, entries, removed } = changes
      const moved = await this.findRealMoves(moves)
      await this.followOwedWrites(moved)
      if (!(await this.crossesOwnMoves(changes))) await this.applyWatched(changes)
      // Also when a folder was moved or deleted while its pages came in.
      const isCrossed = await this.followOwedWrites(moved)
      if (isCrossed || (await this.crossesOwnMoves(changes))) {
        this.hasCrossed = true
        await this.compareAll(this.recognise(entries))
      }
      // The host writes nothing to where others have just taken something away, until that is known here.
      if (moves.length || removed.length) await this.context.$deviceService.folders.settleOwedWrites(this.vault.id)
    }).catch((error: unknown) => {
      this.hasCrossed = true
      throw error
    })
  }

  /** True when one of ours had yet to learn of the moves. */
  private async followOwedWrites(moves: Move[]): Promise<boolean> {
    const { sep } = this.context.$config
    return moves.length > 0 && followOwedWrites(this.database, path => followMoves(path, moves, sep))
  }

  private async applyWatched({ moves, entries: changed, removed }: WatchedChanges): Promise<void> {
    const { context, vault } = this
    const entries = this.recognise(changed)
    const moved = await this.findRealMoves(moves)
    // A page was saved into a folder that had just moved, and made it anew: part of it is here, part of it there. The
    // new one may have moved as well.
    const places = moves.filter(([, entry]) => entry.isDirectory).map(([from]) => from)
    const { folders } = await findStoredFiles(context, vault.id, places)
    // One that is not was deleted here meanwhile.
    const isKnown = (place: string) => folders.has(place) || moves.some(([, { filepath }]) => filepath === place)
    const areClear = new Set(places).size === places.length && places.every(isKnown)
    if (!areClear || moves.some(move => move[1].isDirectory && !moved.includes(move))) return this.compareAll(entries)

    const newPath = (path: string) => followMoves(path, moved, context.$config.sep)
    if (moved.length) await moveRecords(context, vault.id, newPath, entries)

    const moveTargets = this.recognise(moves.map(([, entry]) => entry).filter(isStillThere))
    const found = [...new Map([...moveTargets, ...entries].map(entry => [entry.filepath, entry])).values()]
    const stored = await findStoredFiles(context, vault.id, pathsOf(found))
    const onlyMoved = new Set(moved.map(([, { filepath }]) => filepath))
    for (const { filepath } of entries) onlyMoved.delete(filepath)
    const present = await withoutLeftFiles(this.tools, found, stored)
    await this.importEntries(present, stored, (_page, entry) => onlyMoved.has(entry.filepath))
    // What was deleted in a folder before this one moved has moved with it.
    const gone = [...removed, ...removed.map(newPath)]
    if (gone.length) await deleteRecords(this.tools, await findStoredFiles(context, vault.id, gone))
  }

  /** Others were at work in a place that we have just moved: nobody knows which came first. */
  private async crossesOwnMoves({ moves, entries, removed }: WatchedChanges): Promise<boolean> {
    const { context, vault } = this
    const { leftPaths, changeLog } = context.$deviceService.vaultDatabases.require(vault.id)
    await changeLog.read()
    const { sep } = context.$config
    const former = [...moves.map(([from]) => from), ...removed].flatMap(path => [path, folderOf(path, sep)])
    const present = [...moves.map(([, entry]) => entry), ...entries].map(({ dir }) => dir)
    const movedFolders = moves.filter(([, entry]) => entry.isDirectory).map(([from]) => from + sep)
    const left = [
      ...[...former, ...present].filter(path => leftPaths.has(path)),
      ...movedFolders.flatMap(folder => leftPaths.startingWith(folder)),
    ]
    if (!left.length) return false
    const { pages, folders } = await findStoredFiles(context, vault.id, left)
    return left.some(path => !pages.has(path) && !folders.has(path))
  }

  /** By their times, except for files that are known to have changed. */
  private async compareAll(changed: FolderEntry[] = []): Promise<void> {
    const { id } = this.vault
    // What is missing from a folder that was made anew was not deleted by anybody.
    const look = (await this.tools.loader.isBlank(id)) ? null : await this.lookAtBoth()
    if (!look) return
    let { stored } = look
    let entries = await withoutLeftFiles(this.tools, this.recognise(look.listed), stored)
    this.announceToConverters(stored)
    const { sep } = this.context.$config
    const moves = findMoves(entries, stored, sep)
    if (moves.size) {
      await moveRecords(this.context, id, path => findNewPath(path, moves, sep), entries)
      stored = await readStoredFiles(this.context, id)
      // What a folder has taken along may have yet to leave it.
      entries = await withoutLeftFiles(this.tools, entries, stored)
    }
    const lastComparison = await readLastComparison(this.database)
    const changedPaths = new Set(changed.map(entry => entry.filepath))
    const isUnchanged = (page: StoredPage, entry: FolderEntry) =>
      !changedPaths.has(entry.filepath) && isAsStored(page, entry, lastComparison)
    await this.importEntries(entries, stored, isUnchanged)
    await deleteMissing(this.tools, stored, entries)
    await noteComparison(this.database, entries)
  }

  /** The folder and the records at one moment: a move of ours in between would look like a new file and a missing one. */
  private async lookAtBoth(): Promise<{ listed: FolderEntry[]; stored: StoredFiles } | null> {
    const { context, vault } = this
    const { leftPaths, changeLog } = this.database
    const countMoves = () => changeLog.read().then(() => leftPaths.count)
    for (let attempt = 1; ; attempt++) {
      const moves = await countMoves()
      await context.$deviceService.folders.settleOwedWrites(vault.id)
      const listed = vault.filepath ? await this.tools.loader.listDir(vault.filepath) : null
      if (!listed) return null
      const stored = await readStoredFiles(context, vault.id)
      if (attempt === MOST_LOOKS || moves === (await countMoves())) return { listed, stored }
    }
  }

  /** A page that was saved again at its old path in the meantime has not moved: the other file is a new one. */
  private async findRealMoves(moves: Move[]): Promise<Move[]> {
    const isThere = await Promise.all(moves.map(([from]) => this.tools.loader.exists(from)))
    return moves.filter((_move, index) => !isThere[index])
  }

  /** A page can be edited before the indexes are filled, and its links must find the files of the others then. */
  private announceToConverters({ pages }: StoredFiles): void {
    const vaultId = this.vault.id
    const entity = [...pages.values()].map(({ id, filepath }) => ({ id, filepath, vaultId }))
    if (entity.length) this.context.emit('utils', 'utils index entity', { vaultId, type: EntityType.DOCUMENT, entity })
  }

  private async importEntries(
    entries: FolderEntry[],
    stored: StoredFiles,
    isUnchanged?: (stored: StoredPage, entry: FolderEntry) => boolean,
  ): Promise<void> {
    const { folders, pages, attachments, unreadable } = findChanges(entries, stored, isUnchanged)
    for (const { id, filepath, failure } of unreadable) this.reporter.skip({ id, filepath, reason: reasonOf(failure) })
    this.reporter.progress(0, pages.length)
    await importFolders(this.tools, folders)
    await indexAttachments(this.tools, attachments)
    await followImages(this.tools, attachments)
    await importPages(this.tools, pages)
    const { Documents } = this.context.$deviceService
    Documents.links.arrive(
      this.vault.id,
      attachments.map(({ filepath }) => filepath),
    )
    if (this.reporter.skipped.length) this.tellSkipped(this.reporter.skipped)
  }

  private tellSkipped(skipped: readonly SkippedFile[]): void {
    const { name, filepath: folder } = this.vault
    const named = skipped
      .slice(0, 3)
      .map(({ filepath, reason }) => `${filepath.slice(`${folder}/`.length)} (${reason})`)
    if (skipped.length > named.length) named.push(`and ${skipped.length - named.length} more`)
    this.tell(`Some files of "${name}" cannot be read and are left out: ${named.join(', ')}`)
  }

  private get database(): VaultDatabase {
    return this.context.$deviceService.vaultDatabases.require(this.vault.id)
  }

  /** A file that has come back gets its record under the former id. */
  private recognise(entries: FolderEntry[]): FolderEntry[] {
    const { formerIds } = this.context.$deviceService.vaultDatabases.require(this.vault.id)
    return entries.map(entry => {
      const id = formerIds.at(entry.filepath)
      return id ? { ...entry, id } : entry
    })
  }

  private tell(message: string): void {
    this.context.emit('toast', 'message', { message })
  }

  private run(work: () => Promise<void>): Promise<void> {
    return this.inTurn(async () => {
      const { reporter } = this
      reporter.start()
      try {
        await work()
      } catch (error) {
        reporter.cutShort()
        this.tell('Not all files could be imported.')
        throw error
      } finally {
        this.tools.loader.done()
        reporter.done()
      }
    })
  }
}

/** One that has moved on, or is gone again, has no times. */
function isStillThere({ updatedAt }: FolderEntry): boolean {
  return updatedAt !== undefined
}

function pathsOf(entries: FolderEntry[]): string[] {
  return entries.flatMap(entry => [entry.filepath, entry.dir])
}
