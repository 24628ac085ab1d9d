import { EntityType, FolderType, SearchIndex } from '@/shared/constants'
import { DatagramType } from '@/shared/encryption/DatagramType'
import type { ChangeRecord, Folder, Image, SaveOptions, StoredDocument, Vault } from '@/shared/records'
import { folderOf, folderPathBase, type FolderWrite } from '@/shared/vaultFolder'
import { BaseIndexedDB, type Fields } from '../base/BaseIndexedDB'
import { OWED_WRITES, placesOf, type OwedWrite } from '../base/files/owedWrites'
import { completeSettings, deletionSource } from '../base/settings'
import type { WorkerContext } from '../context'
import { DeviceEntityWriter } from '../device/DeviceEntityWriter'
import { ProjectDeviceIO } from '../device/ProjectDeviceIO'
import type { WriteTransaction } from '../layer/Transaction'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { archiveDirectory, clearDirectory } from './emptyDirectory'
import { parentsFirst, subtreeOf } from './folderTree'
import { moveWithFolder, tablesInFolders } from './moveWithFolder'

/** The window is to hear of what happens to the pages inside. */
const TOLD_TO_ALL = '*'

/** The folders of a vault, and its projects, which are folders too. Each is a directory of the vault folder. */
export class ProjectsIndexedDB extends BaseIndexedDB<Folder> {
  override readonly tableName = 'projects'
  override readonly essentialFields = ['name']
  override readonly fileExtension = ''
  override readonly placing = 'alone'
  override readonly followingTables = [...tablesInFolders, OWED_WRITES]
  override shouldStoreLocally = true
  override entity = 'folder'
  override contentKey = 'name'
  override searchIndex = SearchIndex.PROJECT
  override parserIndex = EntityType.FOLDER
  override writer = new DeviceEntityWriter<Folder, FolderWrite>(new ProjectDeviceIO(this.context), {
    serialize: folder => (folder.filepath ? folder : null),
  })
  override encryption = createFieldEncryption(this.context, DatagramType.FOLDER)

  /** Only projects can be found by search. */
  override initialIndexFilter(folders: Folder[]): Folder[] {
    return folders.filter(({ type }) => type === FolderType.PROJECT)
  }

  override indexChange({ obj }: ChangeRecord<Folder>): boolean {
    return obj?.type === FolderType.PROJECT
  }

  override shouldUpdateOnDevice(folder: Fields<Folder>): boolean {
    return 'parentId' in folder || 'name' in folder || 'properties' in folder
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
    // Two devices can have put two folders into each other. No directory can lie in itself, so this one stays.
    const isInItself = own && parent?.filepath && (parent.filepath + sep).startsWith(own + sep)
    const parentPath = isInItself ? folderOf(own, sep) : parent?.filepath
    const base = folderPathBase(folder, parentPath, { vaultPath: vault.filepath ?? '', sep })
    // A person may have given the directory a name that not every system would take.
    return own === folderOf(base, sep) + sep + folder.name ? own : base
  }

  /** Pages that an import has read and not stored yet would stay behind, at paths where no files are. */
  override async save(vaultId: string, folder: Fields<Folder>, options?: SaveOptions): Promise<Folder> {
    const { expected } = this.context.$deviceService.Documents
    if (expected.areComing(vaultId) && (await this.isMoved(vaultId, folder))) await expected.untilAllStored(vaultId)
    return super.save(vaultId, folder, options)
  }

  /** What lies in the directory is renamed with it, at every depth and in the same moment. */
  override async followSave(transaction: WriteTransaction, before: Folder, after: Folder): Promise<void> {
    if (!before.filepath || !after.filepath || before.filepath === after.filepath) return
    const { sep } = this.context.$config
    await moveWithFolder(transaction, this.paths(after.vaultId), before.filepath + sep, after.filepath + sep)
  }

  /** What lies in the folder and in all folders in it is kept, in the archive. */
  async archive(vaultId: string, folder: Fields<Folder>, options?: SaveOptions): Promise<Fields<Folder>> {
    const { Documents } = this.context.$deviceService
    const { folderIds, pages } = await this.listInside(vaultId, folder.id)
    const archived = pages.map(({ id }) => ({ id, projectId: null, archived: true }))
    await Documents.saveBulk(vaultId, archived, { writeToDevice: true, clientId: TOLD_TO_ALL })
    await this.inDirectory(vaultId, folder.id, archiveDirectory)
    const isGone = await this.deleteFolders(vaultId, folder, folderIds, options, { isArchived: true })
    return isGone ? folder : this.archive(vaultId, folder, options)
  }

  /** Goes with everything inside, or stays with it. */
  override async delete(vaultId: string, folder: Fields<Folder>, options?: SaveOptions): Promise<Fields<Folder>> {
    const { Documents } = this.context.$deviceService
    const { folderIds, pages } = await this.listInside(vaultId, folder.id)
    const goneIds = new Set(pages.map(({ id }) => id))
    await this.inDirectory(vaultId, folder.id, (context, vault, path) => clearDirectory(context, vault, path, goneIds))
    await Documents.deleteBulk(vaultId, pages, { writeToDevice: true, clientId: TOLD_TO_ALL })
    await this.deleteFolders(vaultId, folder, folderIds, options)
    return folder
  }

  /** Images of pages elsewhere must not go with the directories. */
  override async prepareRemoteDeletion(vaultId: string, ids: string[]): Promise<void> {
    const vault = this.vault(vaultId)
    if (!vault || !this.shouldWrite(vaultId, { writeToDevice: true })) return
    await this.files.settleAll(vaultId)
    for (const { filepath } of await this.table(vaultId).getExisting(ids)) {
      if (filepath) await clearDirectory(this.context, vault, filepath)
    }
  }

  /** What the other device has not deleted, or not yet, keeps its directory. Those inside one that goes, go with it. */
  override async selectRemovable(transaction: WriteTransaction, deleted: Folder[]): Promise<Folder[]> {
    const { sep } = this.context.$config
    const owed = await transaction.table<OwedWrite>(OWED_WRITES).list()
    const leaving = owed.filter(({ table }) => table !== this.tableName).flatMap(placesOf)
    const empty: Folder[] = []
    for (const folder of deleted.filter(({ filepath }) => filepath)) {
      const inside = folder.filepath + sep
      const pages = await transaction.table('documents').listByPrefix('filepath', inside)
      const folders = await transaction.table(this.tableName).listByPrefix('filepath', inside)
      if (pages.length + folders.length === 0 && !leaving.some(path => path.startsWith(inside))) empty.push(folder)
    }
    return empty.filter(({ filepath }) => !empty.some(outer => filepath?.startsWith(outer.filepath + sep)))
  }

  /** Siblings together, and parents before their children: a path is made from the parent's. */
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
    const isInside = ({ projectId }: StoredDocument) => Boolean(projectId && folderIds.has(projectId))
    const pages = (await Documents.table(vaultId).list()).filter(isInside)
    return { folderIds: [...folderIds], pages }
  }

  /** The directory will go to the system's trash with all that is still in it, so what is to be kept leaves first. */
  private async inDirectory(
    vaultId: string,
    folderId: string,
    empty: (context: WorkerContext, vault: Vault, path: string) => Promise<boolean>,
  ): Promise<void> {
    const vault = this.vault(vaultId)
    const path = (await this.table(vaultId).get(folderId))?.filepath
    if (!path || !vault || !this.shouldWrite(vaultId, { writeToDevice: true })) return
    if (await empty(this.context, vault, path)) return
    this.context.emit('toast', 'message', { message: 'The folder stays: not all of its files could be moved.' })
    throw new Error(`Folder ${folderId} stays, since not all files of other pages could be moved out of it`)
  }

  /** Whether a page or a folder was put into one of the folders since they were listed. */
  private async hasNewcomers(transaction: WriteTransaction, folderId: string, folderIds: string[]): Promise<boolean> {
    const folders = await transaction.table<Folder>(this.tableName).list()
    if ([...subtreeOf(folderId, folders)].some(id => !folderIds.includes(id))) return true
    const path = folders.find(({ id }) => id === folderId)?.filepath
    if (!path) return false
    const { sep } = this.context.$config
    const pages = await transaction.table<StoredDocument>('documents').listByPrefix('filepath', path + sep)
    return pages.some(({ projectId }) => projectId && folderIds.includes(projectId))
  }

  /**
   * All in one moment. One directory goes to the trash; those of the folders inside go with it. Folders that are being
   * archived stay while something in them is not in the archive yet: the result tells whether they went.
   */
  private async deleteFolders(
    vaultId: string,
    folder: Fields<Folder>,
    folderIds: string[],
    options?: SaveOptions,
    forHost: { isArchived?: boolean } = {},
  ): Promise<boolean> {
    const { sep } = this.context.$config
    const settings = completeSettings(options)
    const source = deletionSource(settings, this.clientId)
    const removesDirectory = this.shouldWrite(vaultId, settings)
    const { Images } = this.context.$deviceService
    const tables = [this.tableName, 'documents', Images.tableName, OWED_WRITES]
    const isGone = await this.writes.inTurn(vaultId, folderIds, () =>
      this.database(vaultId).write(tables, { source }, async transaction => {
        if (forHost.isArchived && (await this.hasNewcomers(transaction, folder.id, folderIds))) return false
        const rows = await transaction.table<Folder>(this.tableName).deleteMany(folderIds)
        const stored = rows.find(({ id }) => id === folder.id)
        if (!removesDirectory || !stored?.filepath) return true
        const owed = await this.files.readOwed(transaction, vaultId, [folder.id])
        const earlier = owed.get(folder.id)
        const onDisk = earlier?.onDisk ? { ...earlier.onDisk, ...forHost } : null
        await this.files.owe(
          transaction,
          vaultId,
          folder.id,
          { ...stored, ...forHost },
          earlier && { ...earlier, onDisk },
        )

        // What pages elsewhere show has left the directory; these are left of pages that are gone.
        const images = transaction.table<Image>(Images.tableName)
        const inside = (await images.list()).filter(({ filepath }) => filepath?.startsWith(stored.filepath + sep))
        await images.deleteMany(inside.map(({ id }) => id))
        return true
      }),
    )
    if (isGone && removesDirectory) this.files.start(vaultId, folderIds)
    return isGone
  }
}
