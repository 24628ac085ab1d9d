import { isEqual, sortBy } from 'lodash-es'
import { EntityType, SearchIndex } from '@/shared/constants'
import { DatagramType } from '@/shared/encryption/DatagramType'
import {
  TOLD_TO_ALL,
  type ChangeRecord,
  type Folder,
  type Image,
  type SaveOptions,
  type StoredDocument,
  type Vault,
} from '@/shared/records'
import {
  folderOf,
  folderPathBase,
  isInsideFolder,
  isShownFolder,
  type FolderWrite,
  type VaultLocation,
} from '@/shared/vaultFolder'
import { BaseIndexedDB, type Fields } from '../base/BaseIndexedDB'
import { fileNumberOf, idsOf, pathOf } from '../base/Fields'
import { OWED_WRITES, placesOf, type OwedWrite } from '../base/files/owedWrites'
import { completeSettings } from '../base/settings'
import { DeviceEntityWriter } from '../device/DeviceEntityWriter'
import { ProjectDeviceIO } from './ProjectDeviceIO'
import { reportUnlessClosed } from '../layer/errors'
import type { WriteTransaction } from '../layer/Transaction'
import { oweLinks } from '../links/owedLinks'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { clearDirectory, listPathsInUse } from './folderContents'
import { clearOwedArchiving, listOwedArchiving, oweArchiving } from './owedArchiving'
import { parentsFirst, subtreeOf } from './folderTree'
import { moveWithFolder, tablesInFolders } from './moveWithFolder'

const ATTEMPTS = 10
/** After so many a deletion no longer waits until all files are written: a disk can be full, and others can write on. */
const PATIENT_ATTEMPTS = 4

/** A deleted folder. Those in `stayingIds`, perhaps itself, have stayed: there are files in them that no page shows. */
export type RemovedFolder = Fields<Folder> & { stayingIds: string[] }

/** Of a file or directory: where it lay, and where it is now. */
interface FileMove {
  from: readonly string[]
  to: string | null
}

/** The folders of a vault, and its projects, which are folders too. Each is a directory of the vault folder. */
export class ProjectsIndexedDB extends BaseIndexedDB<Folder> {
  override readonly tableName = 'projects'
  override readonly essentialFields = ['name', 'type']
  override readonly fileExtension = ''
  override readonly placing = 'alone'
  override readonly followingTables = [...tablesInFolders, OWED_WRITES]
  override shouldStoreLocally = true
  override entity = 'folder'
  override contentKey = 'name'
  override searchIndex = SearchIndex.PROJECT
  override parserIndex = EntityType.FOLDER
  private readonly io = new ProjectDeviceIO(this.context)
  override writer = new DeviceEntityWriter<Folder, FolderWrite>(this.io, {
    serialize: folder => (folder.filepath ? folder : null),
  })
  override encryption = createFieldEncryption(this.context, DatagramType.FOLDER)

  override shouldUpdateOnDevice(folder: Fields<Folder>): boolean {
    return 'parentId' in folder || 'name' in folder || 'properties' in folder
  }

  override makePathBase(folder: Fields<Folder>, parentPath: string | null, location: VaultLocation): string {
    return folderPathBase(folder, parentPath, location)
  }

  /** A second folder of one name is known by its number: two that devices have made without it are joined. */
  override async numberWithoutFile(vaultId: string, { id, name, parentId = null }: Folder): Promise<number | null> {
    if (this.vault(vaultId)?.filepath) return null
    const siblings = await this.list(
      vaultId,
      null,
      folder => folder.id !== id && (folder.parentId ?? null) === parentId,
    )
    const numbers = siblings.flatMap(folder => (folder.name === name ? (fileNumberOf(folder) ?? 0) : []))
    return numbers.length > 0 ? Math.max(...numbers) + 1 : null
  }

  override async createFilepathBase(
    stored: Folder | null,
    change: Fields<Folder>,
    _writeToDevice: boolean,
    vault: Vault,
  ): Promise<string | null> {
    if (change.filepath) return change.filepath
    if (!('name' in change) && !('parentId' in change)) return stored?.filepath ?? null

    const { sep } = this.context.$config
    const folder = { ...stored, ...change }
    const parent = folder.parentId ? await this.table(vault.id).get(folder.parentId) : null
    const own = stored?.filepath
    if (parent && !parent.filepath) return own ?? null
    // Two devices can have moved two folders into each other. No directory can lie in itself, so this one stays where
    // it is.
    const isInItself = own && parent?.filepath && (parent.filepath + sep).startsWith(own + sep)
    const parentPath = isInItself ? folderOf(own, sep) : parent?.filepath
    const base = folderPathBase(folder, parentPath, { vaultPath: vault.filepath ?? '', sep })
    // A person may have called the directory exactly like the folder, for example "Why?", although not every system
    // allows that name. The directory keeps it.
    return own === folderOf(base, sep) + sep + folder.name ? own : base
  }

  /**
   * A folder is renamed or moved only when an import has stored all its pages. Pages that came later would get their
   * old paths, where there are no files any more.
   */
  override async save(vaultId: string, folder: Fields<Folder>, options?: SaveOptions): Promise<Folder> {
    const { expected } = this.context.$deviceService.Documents
    if (expected.areComing(vaultId) && (await this.isMoved(vaultId, folder))) await expected.untilAllStored(vaultId)
    return super.save(vaultId, folder, options)
  }

  /** Everything in the directory gets its new path in the same transaction, at every depth. */
  override async followSave(transaction: WriteTransaction, before: Folder | null, after: Folder): Promise<void> {
    if (!before?.filepath || !after.filepath || before.filepath === after.filepath) return
    const { sep } = this.context.$config
    await moveWithFolder(transaction, this.paths(after.vaultId), before.filepath + sep, after.filepath + sep)
    await oweLinks(transaction, after.id, before.filepath)
  }

  /** Links from pages elsewhere follow when the folder gets another path. */
  override subprocessLocalChanges(vaultId: string, change: ChangeRecord<Folder>): void {
    this.context.$deviceService.Documents.links.followMove(vaultId, change)
  }

  override subprocessRemoteChanges(vaultId: string, change: ChangeRecord<Folder>): void {
    this.subprocessLocalChanges(vaultId, change)
  }

  /** Deletes the folder and all folders in it, and moves their pages to the archive. Templates stay in use. */
  async archive(vaultId: string, folder: Fields<Folder>, options?: SaveOptions): Promise<RemovedFolder> {
    const { Documents } = this.context.$deviceService
    const database = this.database(vaultId)
    await oweArchiving(database, folder.id)
    const removed = this.untilGone(folder, async attempt => {
      const { folderIds, pages } = await this.listInside(vaultId, folder.id)
      const left = pages.map(({ id, archived, template }) => ({ id, projectId: null, archived: archived || !template }))
      await Documents.saveBulk(vaultId, left, { writeToDevice: true, clientId: TOLD_TO_ALL })
      return this.removeFolders(vaultId, folder, folderIds, [], attempt, options)
    })
    return removed.finally(() => clearOwedArchiving(database, folder.id))
  }

  /** Goes on with what was cut short by the end of the application. */
  async finishArchiving(vaultId: string): Promise<void> {
    const database = this.database(vaultId)
    for (const id of await listOwedArchiving(database)) {
      const folder = await this.retrieve(vaultId, id)
      if (folder) await this.archive(vaultId, folder).catch(reportUnlessClosed(`Folder ${id} is not archived yet`))
      else await clearOwedArchiving(database, id)
    }
  }

  /** Deletes the folder and all folders and pages in it. */
  override async delete(vaultId: string, folder: Fields<Folder>, options?: SaveOptions): Promise<RemovedFolder> {
    return this.untilGone(folder, async attempt => {
      const { folderIds, pages } = await this.listInside(vaultId, folder.id)
      return this.removeFolders(vaultId, folder, folderIds, idsOf(pages), attempt, options)
    })
  }

  /** Another device has deleted these folders. Files in them that pages elsewhere own or show are moved out first. */
  override async prepareRemoteDeletion(vaultId: string, ids: string[]): Promise<void> {
    const vault = this.vault(vaultId)
    if (!vault || !this.shouldWrite(vaultId, { writeToDevice: true })) return
    await this.files.settleAll(vaultId)
    for (const { filepath } of await this.table(vaultId).getExisting(ids)) {
      if (filepath) await clearDirectory(this.context, vault, filepath)
    }
  }

  /**
   * Whether these folders can be deleted together with these pages: nothing else is in them, neither by its record nor
   * by its file.
   */
  override async mayGo(vaultId: string, ids: string[], pageIds: string[] = []): Promise<boolean> {
    const [gone, gonePages] = [new Set(ids), new Set(pageIds)]
    const folders = await this.table(vaultId).list()
    if (folders.some(({ id, parentId }) => parentId && gone.has(parentId) && !gone.has(id))) return false
    if ((await this.listPagesIn(vaultId, gone)).some(({ id }) => !gonePages.has(id))) return false
    if (!this.shouldWrite(vaultId, { writeToDevice: true })) return true

    const { sep } = this.context.$config
    const going = folders.filter(({ id }) => gone.has(id))
    const inUse = await listPathsInUse(this.context, vaultId, gone, gonePages)
    return !going.some(({ filepath }) => filepath && inUse.some(path => path.startsWith(filepath + sep)))
  }

  /**
   * Of these deleted folders the ones whose directories can be removed. One inside another is left out, since it goes
   * along.
   */
  override async listRemovable(vaultId: string, deleted: Folder[]): Promise<Folder[]> {
    const { context } = this
    const { sep } = context.$config
    const inUse = await listPathsInUse(context, vaultId, new Set(idsOf(deleted)))
    const isFree = ({ filepath }: Folder) => !inUse.some(path => path.startsWith(filepath + sep))
    return outermost(deleted.filter(isFree), sep)
  }

  /**
   * A directory that belongs to no folder any more goes with the last file or folder that leaves it: when its own folder
   * was deleted, something may still have been on its way out. The moves are named by their owed writes. Called while no
   * directory is being moved.
   */
  async removeLeft(vaultId: string, moves: ReadonlyMap<string, FileMove>): Promise<void> {
    const { sep } = this.context.$config
    const root = this.vault(vaultId)?.filepath ?? ''
    const isUsers = (path: string) =>
      isInsideFolder(path, root, sep) && isShownFolder(path.slice(root.length + 1).split(sep)[0]!)
    const listLeft = ({ from, to }: FileMove) =>
      from.map(path => folderOf(path, sep)).filter(path => path !== folderOf(to ?? '', sep) && isUsers(path))
    const left = new Set(root ? [...moves.values()].flatMap(listLeft) : [])
    if (left.size === 0) return

    const folders = (await this.table(vaultId).list()).map(pathOf)
    const present = [...folders, ...[...moves.values()].map(({ to }) => to)].filter(path => path !== null)
    const owed = await this.database(vaultId).table<OwedWrite>(OWED_WRITES).list()
    // These directories are about to be moved or deleted with all that is in them.
    const leaving = owed.flatMap(row => (row.table === this.tableName && !moves.has(row.id) ? placesOf(row) : []))
    const isInUse = (path: string) =>
      [...present, ...leaving].some(other => (other + sep).startsWith(path + sep)) ||
      leaving.some(other => path.startsWith(other + sep))
    for (const path of left) {
      let outermost = path
      if (isInUse(path)) continue
      for (let next = folderOf(path, sep); isUsers(next) && !isInUse(next); next = folderOf(next, sep)) outermost = next
      await this.io.delete({ vaultId, filepath: outermost } as FolderWrite)
    }
  }

  /**
   * Images that pages elsewhere show were moved out before, so the images that are left belong to pages that are gone.
   * In a cloud vault such a page may still come back. So its images keep their records there, and get new files then.
   */
  override async followRemoval(transaction: WriteTransaction, vaultId: string, removed: Folder[]): Promise<void> {
    if (removed.length === 0) return
    const { Images } = this.context.$deviceService
    const { sep } = this.context.$config
    const images = transaction.table<Image>(Images.tableName)
    const left = (await images.list()).filter(({ filepath }) =>
      removed.some(folder => filepath?.startsWith(folder.filepath + sep)),
    )
    const owed = await Images.files.readOwed(transaction, idsOf(left))
    if (this.vault(vaultId)?.type === 'local') await images.deleteMany(idsOf(left))
    else await images.putMany(left.map(image => ({ ...image, filepath: null, isOnDisk: false })))
    for (const image of left) await Images.files.owe(transaction, vaultId, image.id, image, owed.get(image.id))
  }

  /** Siblings together, and parents before their children, because a folder's path is made from that of its parent. */
  override async *listPaginated(vaultId: string): AsyncGenerator<Folder[]> {
    yield* parentsFirst(await this.list(vaultId))
    yield []
  }

  private async isMoved(vaultId: string, change: Fields<Folder>): Promise<boolean> {
    const stored = await this.retrieve(vaultId, change.id)
    if (!stored) return false
    const { name = stored.name, parentId = stored.parentId } = change
    return name !== stored.name || parentId !== stored.parentId
  }

  private async listInside(vaultId: string, folderId: string) {
    const { Documents } = this.context.$deviceService
    await Documents.expected.untilAllStored(vaultId)
    const folderIds = subtreeOf(folderId, await this.table(vaultId).list())
    return { folderIds: [...folderIds], pages: await this.listPagesIn(vaultId, folderIds) }
  }

  private async listPagesIn(vaultId: string, folderIds: ReadonlySet<string>): Promise<StoredDocument[]> {
    const pages = await this.context.$deviceService.Documents.table(vaultId).list()
    return pages.filter(({ projectId }) => projectId && folderIds.has(projectId))
  }

  /**
   * Moves files out of the directory that pages elsewhere own or show. If one cannot be moved, the folder is not
   * deleted.
   */
  private async clear(vaultId: string, folderId: string, pageIds: readonly string[]): Promise<void> {
    const vault = this.vault(vaultId)
    const path = (await this.table(vaultId).get(folderId))?.filepath
    if (!path || !vault || !this.shouldWrite(vaultId, { writeToDevice: true })) return
    if (!(await clearDirectory(this.context, vault, path, new Set(pageIds)))) this.refuseDeletion(folderId)
  }

  private refuseDeletion(folderId: string): never {
    this.context.emit('toast', 'message', { message: 'The folder stays: not all of its files could be moved.' })
    throw new Error(`Folder ${folderId} stays, since not all files of other pages could be moved out of it`)
  }

  /** Another device may put something into the folder while it is emptied. Then it is emptied once more. */
  private async untilGone(
    folder: Fields<Folder>,
    empty: (attempt: number) => Promise<string[] | null>,
  ): Promise<RemovedFolder> {
    for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
      const stayingIds = await empty(attempt)
      if (stayingIds) return { ...folder, stayingIds }
    }
    return this.refuseDeletion(folder.id)
  }

  /**
   * Deletes the folders and these pages in one transaction. Answers the ids of the folders that stay, because their
   * directories hold files that no page shows. Null when something was put into the folders or out of them since they
   * were emptied.
   */
  private async removeFolders(
    vaultId: string,
    folder: Fields<Folder>,
    folderIds: string[],
    pageIds: string[],
    attempt: number,
    options?: SaveOptions,
  ): Promise<string[] | null> {
    const { Documents, Images } = this.context.$deviceService
    const { sep } = this.context.$config
    const settings = completeSettings({ ...options, clientId: TOLD_TO_ALL })
    const removesFiles = this.shouldWrite(vaultId, settings)
    if (removesFiles) {
      await this.files.settleAll(vaultId)
      await Documents.files.settle(vaultId, pageIds)
    }
    await this.clear(vaultId, folder.id, pageIds)
    const tables = [this.tableName, Documents.tableName, Images.tableName, OWED_WRITES]
    const listPaths = async () => (await this.table(vaultId).getExisting(folderIds)).map(({ filepath }) => filepath)
    const listedPaths = await listPaths()
    const staying = removesFiles ? await this.listStaying(vaultId, folder.id, folderIds, pageIds) : []
    const isGone = await this.writes.inTurn(vaultId, folderIds, async () => {
      const isPatient = removesFiles && attempt <= PATIENT_ATTEMPTS
      const isSettled = async () => (await this.areWritten(vaultId, pageIds)) && isEqual(await listPaths(), listedPaths)
      if (isPatient && !(await isSettled())) return false
      const subtree = subtreeOf(folder.id, await this.table(vaultId).list())
      const isAsListed = subtree.size === folderIds.length && folderIds.every(id => subtree.has(id))
      const goingIds = folderIds.filter(id => !staying.includes(id))
      if (!isAsListed || !(await this.mayGo(vaultId, goingIds, pageIds))) return false

      await this.database(vaultId).write(tables, { source: TOLD_TO_ALL }, async transaction => {
        const pages = await transaction.table<StoredDocument>(Documents.tableName).deleteMany(pageIds)
        const rows = await transaction.table<Folder>(this.tableName).deleteMany(goingIds)
        if (!removesFiles) return
        const owedPages = await Documents.files.readOwed(transaction, pageIds)
        await Promise.all(
          pages.map(page => Documents.files.oweRemoval(transaction, vaultId, page, owedPages.get(page.id))),
        )
        const removed = outermost(rows, sep)
        const owed = await this.files.readOwed(transaction, goingIds)
        for (const row of removed) await this.files.owe(transaction, vaultId, row.id, row, owed.get(row.id))
        await this.followRemoval(transaction, vaultId, removed)
        // A directory that could not be renamed goes under its old name, and the files in it with it.
        for (const { id, filepath } of sortBy(rows, row => -(row.filepath?.length ?? 0))) {
          const place = pathOf(owed.get(id)?.onDisk ?? null)
          if (filepath && place && place !== filepath)
            await moveWithFolder(transaction, this.paths(vaultId), filepath + sep, place + sep)
        }
      })
      return true
    })
    if (!isGone) return null
    if (removesFiles) {
      this.files.start(vaultId, folderIds)
      Documents.files.start(vaultId, pageIds)
    }
    if (staying.includes(folder.id)) this.tellStaying(folder)
    return staying
  }

  /**
   * Whether all directories have the names of their folders by now, and the files of these pages their last text.
   * Otherwise files would be looked for where they are not yet, or be written into a directory that is gone.
   */
  private async areWritten(vaultId: string, pageIds: string[]): Promise<boolean> {
    if ((await this.files.listOwed(vaultId)).size > 0) return false
    const owed = await this.context.$deviceService.Documents.files.listOwed(vaultId)
    return !pageIds.some(id => owed.has(id))
  }

  /** The folders whose directories hold files that no page owns or shows. */
  private async listStaying(
    vaultId: string,
    folderId: string,
    folderIds: readonly string[],
    pageIds: readonly string[],
  ): Promise<string[]> {
    const { context } = this
    const { Documents, Images } = context.$deviceService
    const filepath = (await this.table(vaultId).get(folderId))?.filepath
    if (!filepath) return []
    const pages = await Documents.table(vaultId).getExisting([...pageIds])
    // Images of pages elsewhere were moved out before.
    const images = await Images.table(vaultId).list()
    const files = [...pages, ...images].flatMap(({ filepath: path }) => path ?? [])
    const answer = await context.invoke('deviceService', 'project:listStaying', { filepath, files })
    const folders = await this.table(vaultId).getExisting([...folderIds])
    const isAround = (path: string) => answer.payload?.some(file => file.startsWith(path + context.$config.sep))
    return folders.flatMap(({ id, filepath: path }) => (path && isAround(path) ? id : []))
  }

  private tellStaying(folder: Fields<Folder>): void {
    const name = folder.name ? `“${folder.name}”` : 'The folder'
    const message = `${name} stays, because there are files in it that velnor does not show.`
    this.context.emit('toast', 'message', { message })
  }
}

/** Leaves out folders whose directories lie inside those of others. */
function outermost(folders: Folder[], sep: string): Folder[] {
  const placed = folders.filter(({ filepath }) => filepath)
  return placed.filter(({ filepath }) => !placed.some(outer => filepath!.startsWith(outer.filepath + sep)))
}
