import { sortBy } from 'lodash-es'
import { EntityType } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import { createTurns } from '@/shared/timing'
import { differsInCaseAlone, folderOf, isInArchive, type FolderEntry } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import { idsOf } from '../base/Fields'
import type { VaultDatabase } from '../databases/VaultDatabase'
import { copyFiles } from './copyFiles'
import { deleteMissing, deleteRecords, writeMissing } from './deleteMissing'
import { DeviceLoader } from './DeviceLoader'
import { readOwners } from './fileOwners'
import { findChanges, isAsStored } from './findChanges'
import { findMoves } from './findMoves'
import { followImages } from './followImages'
import { followOwedWrites } from './followOwedWrites'
import { importFolders, indexAttachments } from './importFolders'
import { importPages, prepareConverters } from './importPages'
import type { ImportProgress, SkippedFile } from './ImportProgress'
import type { ImportTools } from './ImportTools'
import { isFirstComparison, noteComparison, readLastComparison, readMove } from './lastComparison'
import { findNewPath, followMoves, moveRecords, type Move } from './moveRecords'
import { placeAnew } from './placeAnew'
import { restorePictures } from './restorePictures'
import { settleOwedWrites } from './settleOwedWrites'
import { LINK, reasonOf } from './skipReasons'
import { findStoredFiles, readStoredFiles, type StoredFiles, type StoredPage } from './StoredFiles'
import { adoptFiles } from './adoptFiles'
import { trashDeleted } from './trashDeleted'
import { withoutLeftFiles } from './withoutLeftFiles'

export interface ImportOptions {
  /** True: the files are copied into the vault and get new records. False: they lie in the vault's folder already. */
  copy: boolean
  /** Files in one request to the host. */
  batchSize: number
}

/** What other programs did in a vault's folder, as the watcher has reported it. */
export interface WatchedChanges {
  /** In the order in which they happened. */
  moves: Move[]
  /** New or changed files and folders. They are read even if their times say that nothing changed. */
  entries: FolderEntry[]
  removed: string[]
}

const MOST_LOOKS = 10

/**
 * Brings the files of one vault into its database. Its runs follow one another.
 *
 * The folder is listed and compared with the records. Example: "Trip.md" has another time than its page, so the page
 * gets the text of the file. "Plan.md" is gone, but "Work/Plan.md" is new and has the same time and text: the page has
 * moved and keeps its id. A file without a page becomes a new page, and a page without a file is deleted, unless its file
 * is still to be written.
 */
export class VaultImporter {
  private readonly tools: ImportTools
  private readonly copy: boolean
  private readonly inTurn = createTurns()

  constructor(
    private readonly context: WorkerContext,
    readonly vault: Vault,
    private readonly reporter: ImportProgress,
    { copy = false, batchSize = 50 }: Partial<ImportOptions> = {},
  ) {
    this.copy = copy
    this.tools = { context, vault, reporter, batchSize, loader: new DeviceLoader(context) }
  }

  /** Imports one file or a whole tree, for example the vault's folder when it is first opened. */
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
      if (entries && path === this.vault.filepath) await this.noteComparison(found)
    })
  }

  /** Copies files that the person chose or dropped into the vault, or into one of its folders. */
  importUsingMultipleFilepaths(paths: string[], folderId?: string | null): Promise<void> {
    return this.run(() => copyFiles(this.tools, paths, folderId))
  }

  /**
   * For a vault that has just got a folder, or whose records came back from the cloud: matches records and files. Pages
   * without a file are kept, since their files are still to be written.
   */
  adoptFolder(): Promise<void> {
    return this.run(async () => {
      const { filepath, id } = this.vault
      const listed = filepath ? await this.tools.loader.listDir(filepath) : null
      if (!listed) return
      const owners = await readOwners(this.context, id)
      const left = await trashDeleted(this.tools, listed, owners)
      await adoptFiles(this.tools, left, owners)
      await placeAnew(this.tools)

      const placed = await this.tools.loader.listDir(filepath!)
      if (!placed) return
      // Directories of deleted folders may have held files that are elsewhere by now.
      const entries = await trashDeleted(this.tools, placed, owners)
      const present = await readStoredFiles(this.context, id)
      // Stored pages are written over their files next, and take in then what others have put there.
      await this.importEntries(await withoutLeftFiles(this.tools, entries, present), present, () => true)
      await this.noteComparison(entries)
    })
  }

  /**
   * Finds out what other programs did while nobody watched the folder. A folder that is missing changes nothing.
   */
  importChanges(): Promise<void> {
    return this.run(() => this.compareAll())
  }

  /**
   * Moves come first, so that new files find the records of their folders. Deletions come last, since a file that seems
   * to be deleted may only have moved. Answers whether to compare the folder once more a little later: another program and
   * the application may have changed it at the same time.
   */
  importWatched(changes: WatchedChanges): Promise<boolean> {
    return this.run(async () => {
      const { entries, removed } = changes
      const unseen = await this.findUnseenMoves(changes)
      const moves = [...changes.moves, ...unseen]
      changes = { ...changes, moves }
      const moved = await this.findRealMoves(moves)
      await this.followOwedWrites(moved)
      let isCrossed = await this.crossesOwnMoves(changes)
      if (!isCrossed) await this.applyWatched(changes)
      // Asked again, because the person may have moved or saved something in these folders during the import.
      isCrossed = (await this.followOwedWrites(moved)) || isCrossed || (await this.crossesOwnMoves(changes))
      if (isCrossed) await this.compareAll(this.recognise(entries))
      // The host refuses to write at a path from which another program has just removed something, until the database
      // knows of it. Now it does, so these writes can be repeated.
      if (moves.length || removed.length) await settleOwedWrites(this.context, this.vault.id)
      // A folder takes all its pages along, also those whose files were deleted meanwhile.
      return isCrossed || unseen.some(([, { isDirectory }]) => isDirectory)
    })
  }

  /**
   * Git writes a renamed file anew, and so does a program that mirrors the folder of another device. The watcher then
   * reports a new file, and only seconds later that the old one is missing.
   */
  private async findUnseenMoves({ moves, entries }: WatchedChanges): Promise<Move[]> {
    const { context, vault } = this
    const { pages, folders } = await findStoredFiles(context, vault.id, pathsOf(entries))
    const news = entries.filter(({ filepath }) => !pages.has(filepath) && !folders.has(filepath))
    if (news.length === 0) return []
    const missing = (await this.tools.loader.listMissing(vault.id)).filter(
      path => !moves.some(([from]) => from === path),
    )
    const found = await findMoves(this.tools, news, await findStoredFiles(context, vault.id, missing))
    // What left a folder before that was renamed does not move with it.
    return sortBy([...found], ([, { isDirectory }]) => isDirectory)
  }

  /** True when a file that was moved is one that the application was about to write, move or delete. */
  private async followOwedWrites(moves: Move[]): Promise<boolean> {
    const { sep } = this.context.$config
    return moves.length > 0 && followOwedWrites(this.database, path => followMoves(path, moves, sep))
  }

  private async applyWatched({ moves, entries: changed, removed }: WatchedChanges): Promise<void> {
    const { context, vault } = this
    const entries = this.recognise(changed)
    const moved = await this.findRealMoves(moves)
    // Another program renames "F" to "G" while a page is saved as "F/a.md". That makes "F" anew, and its pages lie in
    // both folders. The new "F" may have been renamed as well. Then only a comparison of the whole folder can help.
    const movedFolders = moves.filter(([, entry]) => entry.isDirectory).map(([from]) => from)
    const { folders } = await findStoredFiles(context, vault.id, movedFolders)
    // A folder that has no record and is not the result of an earlier move was deleted here in the meantime.
    const isKnown = (path: string) => folders.has(path) || moves.some(([, { filepath }]) => filepath === path)
    const areClear = new Set(movedFolders).size === movedFolders.length && movedFolders.every(isKnown)
    if (!areClear || moves.some(move => move[1].isDirectory && !moved.includes(move))) return this.compareAll(entries)

    const newPath = (path: string) => followMoves(path, moved, context.$config.sep)
    await this.leaveLinks(moved)
    if (moved.length) await moveRecords(context, vault.id, newPath, entries)

    const moveTargets = this.recognise(moves.map(([, entry]) => entry).filter(isStillThere))
    const found = [...new Map([...moveTargets, ...entries].map(entry => [entry.filepath, entry])).values()]
    const stored = await findStoredFiles(context, vault.id, pathsOf(found))
    const onlyMoved = new Set(moved.map(([, { filepath }]) => filepath))
    for (const { filepath } of entries) onlyMoved.delete(filepath)
    const left = await withoutLeftFiles(this.tools, found, stored)
    // Another device has deleted the folder while this file was put into its directory, which becomes a folder again.
    const places = new Set([vault.filepath, ...stored.folders.keys(), ...left.map(({ filepath }) => filepath)])
    if (left.some(({ filepath, dir }) => !places.has(dir) && !isInArchive(filepath))) return this.compareAll(entries)
    await this.importEntries(left, stored, (_page, entry) => onlyMoved.has(entry.filepath))
    // Another program may have deleted "F/a.md" and then renamed "F" to "G": by now the record is at "G/a.md".
    const gone = [...removed, ...removed.map(newPath)]
    if (gone.length) await deleteRecords(this.tools, await findStoredFiles(context, vault.id, gone))
  }

  /**
   * Whether another program changed something at a path from which we have just moved a record away. Nobody can tell
   * which came first.
   */
  private async crossesOwnMoves({ moves, entries, removed }: WatchedChanges): Promise<boolean> {
    const { context, vault } = this
    const { pathHistory, changeLog } = context.$deviceService.vaultDatabases.require(vault.id)
    await changeLog.read()
    const { sep } = context.$config
    const former = [...moves.map(([from]) => from), ...removed].flatMap(path => [path, folderOf(path, sep)])
    const present = [...moves.map(([, entry]) => entry), ...entries].map(({ dir }) => dir)
    const movedFolders = moves.filter(([, entry]) => entry.isDirectory).map(([from]) => from + sep)
    const left = [
      ...[...former, ...present].filter(path => pathHistory.wasJustLeft(path)),
      ...movedFolders.flatMap(folder => pathHistory.listJustLeft(folder)),
    ]
    if (!left.length) return false
    const { pages, folders } = await findStoredFiles(context, vault.id, left)
    return left.some(path => !pages.has(path) && !folders.has(path))
  }

  /**
   * Compares the whole folder with the records. Whether a file has changed is told by its times, except for those in
   * `changed`, which the watcher has reported.
   */
  private async compareAll(changed: FolderEntry[] = []): Promise<void> {
    const { id } = this.vault
    // A folder that was missing and has been made again is empty. Nobody deleted its pages: they will be written into
    // it.
    const look = (await this.tools.loader.isBlank(id)) ? null : await this.lookAtBoth()
    if (!look) return
    let { stored } = look
    let entries = await withoutLeftFiles(this.tools, this.recognise(look.listed), stored)
    this.announceToConverters(stored)
    const { sep } = this.context.$config
    const moves = await findMoves(this.tools, entries, stored)
    if (moves.size) {
      await this.leaveLinks([...moves])
      await moveRecords(this.context, id, path => findNewPath(path, moves, sep), entries, stored)
      stored = await readStoredFiles(this.context, id)
      // A moved folder may hold the file of a page that was taken out of it here. The file is still to follow, and must
      // not become a second page.
      entries = await withoutLeftFiles(this.tools, entries, stored)
    }
    const lastComparison = await readLastComparison(this.database)
    this.tools.readsAnew = isFirstComparison(lastComparison)
    const changedPaths = new Set(changed.map(entry => entry.filepath))
    const isUnchanged = (page: StoredPage, entry: FolderEntry) =>
      !changedPaths.has(entry.filepath) && isAsStored(page, entry, lastComparison)
    await this.importEntries(entries, stored, isUnchanged)
    const hasMoved = Boolean(await readMove(this.database))
    await (hasMoved ? writeMissing : deleteMissing)(this.tools, stored, entries)
    await restorePictures(this.tools, entries)
    await this.noteComparison(entries)
  }

  /**
   * Lists the folder and reads the records so that both show the same moment. A page that is renamed in between would
   * look like a new file and a missing one.
   */
  private async lookAtBoth(): Promise<{ listed: FolderEntry[]; stored: StoredFiles } | null> {
    const { context, vault } = this
    const { pathHistory, changeLog } = this.database
    const countMoves = () => changeLog.read().then(() => pathHistory.moveCount)
    for (let attempt = 1; ; attempt++) {
      const moves = await countMoves()
      await settleOwedWrites(context, vault.id)
      const listed = vault.filepath ? await this.tools.loader.listDir(vault.filepath) : null
      if (!listed) return null
      const stored = await readStoredFiles(context, vault.id)
      if (attempt === MOST_LOOKS || moves === (await countMoves())) return { listed, stored }
    }
  }

  /**
   * Leaves out moves from paths at which there is a file again: the page was saved there in the meantime, and the file
   * that moved becomes another page.
   */
  private async findRealMoves(moves: Move[]): Promise<Move[]> {
    const isThere = await Promise.all(moves.map(([from]) => this.tools.loader.exists(from)))
    return moves.filter(([from, to], index) => !isThere[index] || differsInCaseAlone(from, to.filepath))
  }

  /** Where only its text tells that a page is elsewhere, as after git has put another branch there, no other file changes. */
  private async leaveLinks(moves: readonly Move[]): Promise<void> {
    const left = moves.flatMap(([from, { isKnownByText }]) => (isKnownByText ? from : []))
    if (left.length === 0) return
    const { Documents, Images } = this.context.$deviceService
    const { sep } = this.context.$config
    const hasLeft = ({ filepath }: { filepath?: string | null }) =>
      left.some(from => filepath === from || filepath?.startsWith(from + sep))
    const { pages } = await readStoredFiles(this.context, this.vault.id)
    const records = [...pages.values(), ...(await Images.list(this.vault.id))]
    Documents.links.leaveLinksTo(this.vault.id, idsOf(records.filter(hasLeft)))
  }

  /**
   * Tells the converters where all pages lie, and where those lay that have gone. The person may edit a page during the
   * import, and its links are written as the paths of other pages.
   */
  private announceToConverters({ pages }: StoredFiles): void {
    const vaultId = this.vault.id
    const entity = [...pages.values()].map(({ id, filepath }) => ({ id, filepath, vaultId }))
    const gone = this.database.pathHistory.listGone(this.context.$deviceService.Documents.tableName)
    if (gone.length)
      this.context.emit('utils', 'utils remove entity', { vaultId, type: EntityType.DOCUMENT, entity: gone })
    if (entity.length) this.context.emit('utils', 'utils index entity', { vaultId, type: EntityType.DOCUMENT, entity })
  }

  private async importEntries(
    entries: FolderEntry[],
    stored: StoredFiles,
    isUnchanged?: (stored: StoredPage, entry: FolderEntry) => boolean,
  ): Promise<void> {
    const { folders, pages, attachments, unreadable } = findChanges(entries, stored, isUnchanged)
    for (const { id, filepath, failure } of unreadable) this.reporter.skip({ id, filepath, reason: reasonOf(failure) })
    for (const { id, filepath } of await this.listNewLinks()) this.reporter.skip({ id, filepath, reason: LINK })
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

  /** A link is meant to stay, so the person hears of it only once. */
  private async listNewLinks(): Promise<FolderEntry[]> {
    const links = [...this.tools.loader.links.values()]
    const lastComparison = links.length > 0 ? await readLastComparison(this.database) : 0
    return links.filter(({ changedAt = 0 }) => !Number.isFinite(lastComparison) || changedAt > lastComparison)
  }

  private tellSkipped(skipped: readonly SkippedFile[]): void {
    const { name, filepath: folder } = this.vault
    const named = skipped
      .slice(0, 3)
      .map(({ filepath, reason }) => `${filepath.slice(`${folder}/`.length)} (${reason})`)
    if (skipped.length > named.length) named.push(`and ${skipped.length - named.length} more`)
    this.tell(`Some files of "${name}" cannot be read and are left out: ${named.join(', ')}`)
  }

  private noteComparison(entries: readonly FolderEntry[]): Promise<void> {
    return noteComparison(this.database, [...entries, ...this.tools.loader.links.values()])
  }

  private get database(): VaultDatabase {
    return this.context.$deviceService.vaultDatabases.require(this.vault.id)
  }

  /** A file that has come back, for example from the trash, gets the id and the title that its record had. */
  private recognise(entries: FolderEntry[]): FolderEntry[] {
    const { pathHistory } = this.database
    return entries.map(entry => ({ ...entry, ...pathHistory.of(entry) }))
  }

  private tell(message: string): void {
    this.context.emit('toast', 'message', { message })
  }

  private run<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.inTurn(async () => {
      const { reporter } = this
      reporter.start()
      try {
        await this.database.pathHistory.ready()
        return await work()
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

/** The host finds no times for a file that has been moved on or deleted since. */
function isStillThere({ updatedAt }: FolderEntry): boolean {
  return updatedAt !== undefined
}

function pathsOf(entries: FolderEntry[]): string[] {
  return entries.flatMap(entry => [entry.filepath, entry.dir])
}
