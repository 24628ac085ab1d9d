import { readdir, rm } from 'node:fs/promises'
import type { Handlers } from '@/shared/bus/requests'
import type { VaultFileAnswer, VaultFileRequest, VaultFolderRequests, WatchEvent } from '@/shared/vaultFolder'
import { AttachmentWriter } from './AttachmentWriter'
import { FileRemover } from './FileRemover'
import type { DeviceStore } from './FolderPresence'
import { FolderWriter } from './FolderWriter'
import { listVisible, parseFilepath } from './listFolder'
import { moveUnchanged } from './moveUnchanged'
import { OwnerLists } from './OwnerLists'
import { PageWriter } from './PageWriter'
import { VaultDirectory } from './VaultDirectory'
import { VaultFolders } from './VaultFolders'
import { VaultReader } from './VaultReader'
import { WatchList } from './WatchList'

export interface FileLayerOptions {
  store: DeviceStore
  /** For what is too large for the settings. */
  lists: DeviceStore
  moveToTrash: (paths: string[]) => Promise<void>
  sendWatchBatch: (batch: WatchEvent[]) => void
  logError: (error: unknown) => void
  /** Milliseconds, between the listing of a folder and the first look of its watcher. */
  watchDelay?: number
}

/** Everything that the application does to the vault folders on disk. */
export class FileLayer {
  readonly directory: VaultDirectory
  readonly handlers: Handlers<VaultFolderRequests>
  private readonly folders: VaultFolders
  private readonly reader: VaultReader
  private readonly watchList: WatchList
  private readonly pages: PageWriter

  constructor({ store, lists, moveToTrash, sendWatchBatch, logError, watchDelay }: FileLayerOptions) {
    this.folders = new VaultFolders(store)
    this.directory = new VaultDirectory(this.folders)
    this.reader = new VaultReader(this.folders)
    this.watchList = new WatchList(this.folders, sendWatchBatch, logError, watchDelay)
    this.pages = new PageWriter(this.folders, event => sendWatchBatch([event]), logError)
    this.handlers = this.createHandlers(new FileRemover(this.folders, moveToTrash), new OwnerLists(this.folders, lists))
  }

  /** The user picked the file or folder: it may be read until the application ends. */
  allowReading(path: string): void {
    this.folders.allowReading(path)
  }

  /** Links out of a vault's folder do not count. */
  async isInVault(path: string): Promise<boolean> {
    return this.folders.find(path) !== undefined && this.folders.mayRead(path)
  }

  /** For an import: one answer a request, in their order. */
  readBatch(requests: VaultFileRequest[]): Promise<VaultFileAnswer[]> {
    return this.reader.readBatch(requests)
  }

  async close(): Promise<void> {
    await Promise.all([this.watchList.close(), this.pages.finish()])
  }

  private createHandlers(remover: FileRemover, owners: OwnerLists): Handlers<VaultFolderRequests> {
    const { reader, watchList, directory, pages } = this
    const folders = new FolderWriter(this.folders)
    const attachments = new AttachmentWriter(this.folders)

    return {
      'entity:exists': ({ filepath }) => reader.exists(filepath),
      'entity:existsBatch': paths => reader.existsBatch(paths),
      'entity:read': request => reader.read(request),
      'entity:batchRead': requests => reader.readBatch(requests),
      'entity:create': record => pages.create(record),
      'entity:createBatch': ({ entities }) => pages.createBatch(entities),
      'entity:update': change => pages.update(change),
      'entity:updateBatch': changes => pages.updateBatch(changes),
      'entity:moveBatch': moves => moveUnchanged(this.folders, moves),
      'entity:delete': record => remover.trash(record),

      'project:isDir': path => reader.isFolder(path),
      'project:read': async folder => {
        const { updatedAt } = await reader.within(folder.filepath ?? '', parseFilepath)
        return { ...folder, updatedAt }
      },
      'project:list': folder => reader.within(folder.filepath, () => listVisible(folder)),
      'project:listRecursive': folder => reader.withinOrNull(folder.filepath, () => watchList.list(folder)),
      'project:parseFilepath': path => reader.withinOrNull(path, parseFilepath),
      'project:create': folder => folders.create(folder),
      'project:createBatch': batch => folders.createBatch(batch),
      'project:update': change => folders.update(change),
      'project:delete': folder => remover.trashFolder(folder),
      'project:listStaying': folder => reader.withinOrNull(folder.filepath, () => remover.listStaying(folder)),

      'attachment:exists': ({ filepath }) => reader.exists(filepath),
      'attachment:read': async ({ filepath }) => (await reader.readBase64(filepath)) ?? '',
      'attachment:copy': pairs => attachments.copy(pairs),
      'attachment:create': attachment => attachments.create(attachment),
      'attachment:createBatch': batch => attachments.createBatch(batch),
      'attachment:move': move => attachments.move(move),
      'attachment:delete': attachment => remover.trash(attachment),

      'image:read': path => reader.readBase64(path),
      'image:save': ({ path, data }) => attachments.create({ filepath: path, content: data }),
      'image:delete': path => remover.remove(path, undefined, () => rm(path)),
      'image:mediaMap': () => watchList.mediaMap(),

      'vault:exists': ({ id, filepath }) => directory.exists(id, filepath),
      'vault:makeAnew': ({ id }) => directory.makeAnew(id),
      'vault:isBlank': ({ id }) => this.folders.get(id)?.presence.isBlank ?? false,
      'vault:markFilled': ({ id }) => this.folders.get(id)?.presence.markFilled(),
      'vault:list': ({ filepath, type }) => reader.within(filepath, () => directory.list(filepath, type)),
      'vault:createRootFolder': ({ path }) => directory.createRootFolder(path),
      'vault:isFolderEmpty': ({ path }) => reader.within(path, async () => (await readdir(path)).length === 0),
      'vault:registerWatch': ({ id, path }) => watchList.register(id, path),
      'vault:removeWatch': ({ id }) => watchList.remove(id),
      'vault:lookAround': () => watchList.lookAround(),
      'vault:getStructure': ({ vaultId }) => watchList.structureOf(vaultId),
      'vault:listMissing': ({ id }) => watchList.listMissing(id),
      'vault:noteOwners': ({ id, list }) => owners.note(id, list),
      'vault:listOwners': ({ id }) => owners.read(id),
      'vault:lastFolder': ({ id }) => this.folders.lastPathOf(id),
      'vault:findFile': ({ address, page }) => reader.findFile(address, page),
    }
  }
}
