import { EntityType } from '@/shared/constants'
import { DatagramType } from '@/shared/encryption/DatagramType'
import {
  ChangeType,
  TOLD_TO_ALL,
  type ChangeRecord,
  type GivenImage,
  type Image,
  type SaveOptions,
  type StoredDocument,
  type Vault,
} from '@/shared/records'
import {
  attachmentPathBase,
  folderOf,
  isInsideFolder,
  ReservedPaths,
  safeFileName,
  TRASH_FOLDER,
} from '@/shared/vaultFolder'
import { BaseIndexedDB, type Fields, type ProgressReporter } from '../base/BaseIndexedDB'
import { fromDevice } from '../base/saveOptions'
import { completeSettings, FROM_CLOUD, type SaveSettings } from '../base/settings'
import { AttachmentDeviceIO } from '../device/AttachmentDeviceIO'
import type { RecordWriter } from '../device/DeviceEntityWriter'
import { reportUnlessClosed } from '../layer/errors'
import type { WriteTransaction } from '../layer/Transaction'
import { oweLinks } from '../links/owedLinks'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { IMAGE_DATA, type ImageData } from './ImageDataIndexedDB'
import { AttachmentWriter } from './images/AttachmentWriter'
import { isLaterStamp } from './images/dataStamp'
import { ImageBytes } from './images/ImageBytes'
import { ImageSealing } from './images/ImageSealing'

/**
 * The images and attachments of pages. In a vault with a folder each is a file beside its page; their bytes are never
 * in this table.
 */
export class ImagesIndexedDB extends BaseIndexedDB<Image> {
  override readonly tableName = 'images'
  override readonly placing = 'beside'
  override readonly essentialFields = ['name', 'entityId']
  /** Each image has an extension of its own. */
  override readonly fileExtension = ''
  override readonly followingTables = [IMAGE_DATA]
  override shouldStoreLocally = true
  override entity = 'image'
  override contentKey = ''
  override parserIndex = EntityType.IMAGE
  override encryption = createFieldEncryption(this.context, DatagramType.IMAGE_OBJECT)
  /**
   * The ids of stored images, by the ids that the converters had given them at first. Other texts may still have those.
   */
  private readonly storedIds = new Map<string, string>()
  readonly bytes: ImageBytes = new ImageBytes(this.context, this)
  readonly sealing: ImageSealing = new ImageSealing(this.context, this, this.bytes)
  override writer: RecordWriter<Image> = new AttachmentWriter(new AttachmentDeviceIO(this.context), this.bytes)

  override async save(vaultId: string, image: Fields<GivenImage>, options: SaveOptions = {}): Promise<Image> {
    const encrypt = options.encrypt !== false && !(await this.sealing.isOnSharedPage(vaultId, image))
    const settings = completeSettings({ ...options, encrypt })
    const [fields] = await this.bytes.store(vaultId, [image], settings)
    return super.save(vaultId, fields!, settings)
  }

  override async saveBulk(vaultId: string, images: Fields<Image>[], options?: SaveOptions): Promise<Image[]> {
    const fields = await this.bytes.store(vaultId, images, completeSettings(options))
    return super.saveBulk(vaultId, fields, options)
  }

  /**
   * Stores the images that texts show for the first time. The converters give them new ids, because they may not know
   * yet that there is a record of the same file. Answers the texts with the ids under which the images are stored.
   */
  async storeShown(vaultId: string, images: Image[], contents: string[]): Promise<string[]> {
    const saved = await this.saveBulk(vaultId, await this.withFolders(vaultId, images), fromDevice)
    const known = images.flatMap(({ id }, index) => (saved[index]!.id === id ? [] : [[id, saved[index]!] as const]))
    if (known.length > 0) {
      for (const [id, image] of known) this.storedIds.set(id, image.id)
      const made = images.filter(({ id }) => this.storedIds.has(id))
      this.context.emit('utils', 'utils remove entity', {
        vaultId,
        type: EntityType.IMAGE,
        entity: made.map(image => ({ ...image })),
      })
      this.context.emit('utils', 'utils index entity', {
        vaultId,
        type: EntityType.IMAGE,
        entity: known.map(([, image]) => ({ ...image })),
      })
    }
    if (this.storedIds.size === 0) return contents
    return contents.map(content =>
      content.replace(/(<image-component id=")([^"]+)/g, (_all, start: string, id: string) => {
        return start + (this.storedIds.get(id) ?? id)
      }),
    )
  }

  /** The converters may not know the folders yet. Other devices put the files where these say. */
  private async withFolders(vaultId: string, images: Image[]): Promise<Image[]> {
    if (images.length === 0) return images
    const pathsOf = images.map(({ filepath }) => folderOf(filepath ?? '', this.context.$config.sep))
    const folders = await this.context.$deviceService.Projects.listByFilepath(vaultId, [...new Set(pathsOf)])
    const ids = new Map<unknown, string | null>(folders.map(({ id, filepath }) => [filepath, id]))
    ids.set(this.vault(vaultId)?.filepath, null)
    return images.map((image, index) => ({ ...image, folderId: ids.get(pathsOf[index]) }))
  }

  /**
   * An image from the cloud gets a file only when its page is here. The cloud also keeps the images of deleted pages,
   * since these may come back.
   */
  override async shouldCreateFilepath(
    vaultId: string,
    image: Fields<Image>,
    stored: Image | null,
    settings: SaveSettings,
  ): Promise<boolean> {
    const isWritten = await super.shouldCreateFilepath(vaultId, image, stored, settings)
    if (!isWritten || settings.clientId !== FROM_CLOUD) return isWritten
    const pageId = image.entityId ?? stored?.entityId ?? ''
    return (await this.context.$deviceService.Documents.table(vaultId).get(pageId)) !== null
  }

  /** A path outside of the vault's folder comes from another device or another vault, and is ignored. */
  override async createFilePath(
    stored: Image | null,
    image: Fields<Image>,
    { clientId }: SaveSettings,
    vault: Vault,
  ): Promise<string | null> {
    const location = { vaultPath: vault.filepath ?? '', sep: this.context.$config.sep }
    const isUsable = (path?: string | null) => Boolean(path && isInsideFolder(path, location.vaultPath, location.sep))
    if (isUsable(image.filepath)) return image.filepath!

    const current = isUsable(stored?.filepath) ? stored!.filepath! : null
    if (current && !('name' in image) && !('entityId' in image)) return current

    const merged = { name: '', entityId: '', ...stored, ...image }
    const ext = safeFileName(merged.ext, '')
    const { Documents } = this.context.$deviceService
    const page = await Documents.table(vault.id).get(merged.entityId)
    // When a vault gets a folder, images are written before their pages, which have no paths yet.
    const pagePath = page && (page.filepath ?? (await Documents.createFilepathBase(null, page, true, vault)))
    if (page && !pagePath) return current
    const isOnlyRenamed = !('entityId' in image)
    const present = isOnlyRenamed ? current : null
    // One that had no page here for a while gets its file late.
    const isFromCloud = clientId === FROM_CLOUD || Boolean(merged.remoteUri && !current)
    const neighbour = present ?? (isFromCloud ? await this.pathInFolder(merged, page, vault) : null)
    const base = attachmentPathBase({ name: merged.name, ext }, neighbour ?? pagePath, location)
    const taken = this.paths(vault.id) ?? new ReservedPaths()
    const own = this.files.ownPaths(vault.id, image.id, current)
    if (isFromCloud) own.push(this.findUnowned(base, ext && `.${ext}`, taken))
    return this.getAvailableFilepath(base, own, taken, ext && `.${ext}`)
  }

  /** Where the file of an image from the cloud lies on the device where it was made, by the places that this device has. */
  async pathElsewhere(vaultId: string, image: Image): Promise<string | null> {
    const vault = this.vault(vaultId)!
    const page = await this.context.$deviceService.Documents.table(vaultId).get(image.entityId)
    const neighbour = (await this.pathInFolder(image, page, vault)) ?? page?.filepath
    const location = { vaultPath: vault.filepath ?? '', sep: this.context.$config.sep }
    const ext = safeFileName(image.ext, '')
    return neighbour ? attachmentPathBase({ name: image.name, ext }, neighbour, location) + (ext && `.${ext}`) : null
  }

  /**
   * A path in the folder that has the image's file on the device where it was made. The page may have left that since, and
   * a program that mirrors the folders of both devices would bring a second file.
   */
  private async pathInFolder(
    { folderId, name }: Partial<Image>,
    page: StoredDocument | null,
    { id, filepath }: Vault,
  ): Promise<string | null> {
    const isAtTop = folderId === null && !page?.dailyDoc && !page?.archived
    const folder = folderId ? await this.context.$deviceService.Projects.table(id).get(folderId) : null
    const path = isAtTop ? filepath : folder?.filepath
    return path ? path + this.context.$config.sep + name : null
  }

  /**
   * Finds a free path for a file that the window writes before it saves the image. Nobody else gets the path until
   * then.
   */
  async reserveFilepath(base: string, ext: string): Promise<string> {
    const { $config, $deviceService } = this.context
    const isAround = ({ filepath }: { filepath: string }) => filepath && isInsideFolder(base, filepath, $config.sep)
    const paths = $deviceService.vaultDatabases.list().find(isAround)?.paths
    await paths?.ready()
    return this.getAvailableFilepath(base, [], paths, ext)
  }

  /**
   * Moves the files of images to the pages that they name as theirs (`entityId`). Answers how many could not be moved.
   */
  async moveBesidePages(vaultId: string, images: Image[]): Promise<number> {
    if (images.length === 0) return 0
    const ids = images.map(({ id }) => id)
    // The files of pages name no image that had no file. All others follow theirs by themselves.
    const pageIds = images.flatMap(({ entityId, filepath }) => (filepath ? [] : entityId))
    const pageOf = new Map(images.map(({ id, entityId }) => [id, entityId]))
    const settings = completeSettings({ clientId: TOLD_TO_ALL, updatedAt: false })
    // Only stored ones: one that was deleted meanwhile must not come back.
    await this.writes.storeInTurn(vaultId, ids, settings, async waiting =>
      (await this.writes.draftStored(vaultId, waiting)).map(draft => {
        const owner = { id: draft.id, entityId: pageOf.get(draft.id) }
        return { ...draft, given: owner, fields: { ...owner } }
      }),
    )
    if (pageIds.length > 0) await this.context.$deviceService.Documents.rewrite(vaultId, pageIds)
    return this.files.settle(vaultId, ids)
  }

  /**
   * A page that was deleted with its folder can come back, from another device for example. Its images then need new
   * files. Without `pageIds`, all pages are looked at.
   */
  async placeAgain(vaultId: string, pageIds?: string[]): Promise<void> {
    if (!this.shouldWrite(vaultId, { writeToDevice: true })) return
    const table = this.table(vaultId)
    const images = await (pageIds ? table.listByIndex('entityId', pageIds) : table.list())
    const lost = images.filter(({ filepath }) => !filepath)
    if (lost.length === 0) return
    const stored = new Set(await this.context.$deviceService.Documents.table(vaultId).listKeys())
    await this.moveBesidePages(
      vaultId,
      lost.filter(({ entityId }) => stored.has(entityId)),
    )
  }

  /**
   * A page has come back from the archive. If its whole folder was archived, its images are there too, and follow it.
   */
  async leaveArchive(vaultId: string, pageId: string): Promise<void> {
    const { sep } = this.context.$config
    const archive = [this.vault(vaultId)?.filepath, TRASH_FOLDER].join(sep)
    const images = await this.listByQuery(vaultId, { entityId: { eq: pageId } })
    const left = images.filter(({ filepath }) => filepath && isInsideFolder(filepath, archive, sep))
    await this.moveBesidePages(vaultId, left)
  }

  /**
   * The vault gives up its folder. Bytes that are only in files are copied into the database before. An image whose
   * file cannot be read keeps its path, or nobody could ever find its bytes again.
   */
  override async removeFilepaths(vaultId: string): Promise<void> {
    const images = await this.list(vaultId)
    const unread = await this.bytes.copyFromDisk(vaultId, images)
    const detached = images.flatMap(({ id }) => (unread.includes(id) ? [] : { id, filepath: null, isOnDisk: false }))
    await super.saveBulk(vaultId, detached, { writeToDevice: false, postprocess: false })
  }

  /**
   * When another device has given an image new bytes, the copy that is kept here is outdated, and so is the file. A copy
   * can also be left of an image that was deleted here and comes back. Bytes whose record is about to be saved stay.
   */
  override async followSave(transaction: WriteTransaction, before: Image | null, after: Image): Promise<void> {
    if (before?.filepath && after.filepath && before.filepath !== after.filepath) {
      await oweLinks(transaction, after.id, before.filepath)
    }
    // A device without the bytes of a picture can say null where others say nothing.
    if (typeof transaction.source !== 'number' || (before?.dataStamp ?? null) === (after.dataStamp ?? null)) return
    const kept = await transaction.table<ImageData>(IMAGE_DATA).get(after.id)
    const isBeingSaved =
      before && kept?.dataStamp !== before.dataStamp && isLaterStamp(kept?.dataStamp, after.dataStamp)
    if (!isBeingSaved) await transaction.table(IMAGE_DATA).delete(after.id)
    if (before) await transaction.table<Image>(this.tableName).update(after.id, { isOnDisk: false })
  }

  override subprocessLocalChanges(vaultId: string, change: ChangeRecord<Image>): Promise<void> {
    return this.follow(vaultId, change)
  }

  override subprocessRemoteChanges(vaultId: string, change: ChangeRecord<Image>): Promise<void> {
    return this.follow(vaultId, change)
  }

  /** Writes the file of the image's page anew, which names the file of the image. */
  async rewriteDocumentWithImage(vaultId: string, { entityId }: Image): Promise<void> {
    if (this.vault(vaultId)?.filepath) await this.context.$deviceService.Documents.rewrite(vaultId, [entityId])
  }

  override encryptAllContent(vaultId: string, progress?: ProgressReporter): Promise<void> {
    return this.sealing.encryptAll(vaultId, progress)
  }

  private async follow(vaultId: string, change: ChangeRecord<Image>): Promise<void> {
    const { type, key, obj, source } = change
    const { ImageData, Documents } = this.context.$deviceService
    Documents.links.followMove(vaultId, change)
    if (type === ChangeType.CREATE && typeof source !== 'number') {
      this.sealing
        .followNew(vaultId, key)
        .catch(reportUnlessClosed(`Image ${key} is not sealed like the pages that show it`))
    }
    if (type === ChangeType.DELETE) await ImageData.delete(vaultId, key)
    else if (obj && isNewInMarkdown(change)) await this.rewriteDocumentWithImage(vaultId, obj)
  }
}

/** Whether the page's file has yet to name the image. What was read from the folder is named there already. */
function isNewInMarkdown({ type, source, obj, oldObj, mods }: ChangeRecord<Image>): boolean {
  if (source === 'device') return false
  return type === ChangeType.CREATE || 'remoteUri' in (mods ?? {}) || Boolean(obj?.filepath && !oldObj?.filepath)
}
