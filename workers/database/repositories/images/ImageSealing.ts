import { chunk, isEqual, union } from 'lodash-es'
import {
  collectContentIds,
  collectPictureAddresses,
  findPublicPicture,
  referencePatterns,
} from '@/shared/pageHtml/patterns'
import { publicationOf } from '@/shared/publication'
import type { GivenImage, Image, StoredDocument } from '@/shared/records'
import type { BaseIndexedDB, Fields, ProgressReporter } from '../../base/BaseIndexedDB'
import type { WorkerContext } from '../../context'
import { quietly } from '../../sharing/quietly'
import { createDataStamp } from './dataStamp'
import type { ImageBytes } from './ImageBytes'

const AT_ONCE = 5

/** Encrypts images as their vault asks for. Those of a published page stay open, since its readers have no keys. */
export class ImageSealing {
  /** By vault: new images that wait for their turn. */
  private readonly late = new Map<string, string[]>()

  constructor(
    private readonly context: WorkerContext,
    private readonly images: BaseIndexedDB<Image>,
    private readonly bytes: ImageBytes,
  ) {}

  async isOnSharedPage(vaultId: string, image: Fields<GivenImage>): Promise<boolean> {
    const { entityId, sharedBy } = { ...(await this.images.table(vaultId).get(image.id)), ...image }
    const pageIds = [entityId, sharedBy].flatMap(ids => ids || [])
    const pages = await this.context.$deviceService.Documents.table(vaultId).getExisting(pageIds)
    return pages.some(isPublic)
  }

  /** Encrypts or decrypts every image that is not as its vault and the pages that show it ask for. */
  async encryptAll(vaultId: string, progress?: ProgressReporter): Promise<void> {
    const images = await this.images.table(vaultId).list()
    const isVaultSealed = await this.images.encryption.shouldEncrypt(vaultId)
    const others = images.filter(image => !hasForm(image, isVaultSealed))
    const shown = isVaultSealed && others.length > 0 ? await this.listShown(vaultId) : new Map<string, string[]>()
    progress?.increaseTotal(images.length)
    progress?.progress(images.length - others.length)
    for (const some of chunk(others, AT_ONCE)) {
      await Promise.all(some.map(({ id }) => this.settle(vaultId, id, isVaultSealed, shown.get(id) ?? [])))
      progress?.progress(some.length)
    }
  }

  /** Decrypts the images that a page shows when it is published. Some of them may belong to other pages. */
  async decryptAttachmentsOnEnableSharing(vaultId: string, page: StoredDocument): Promise<void> {
    const images = await this.images.table(vaultId).getExisting(await this.listShownBy(vaultId, page))
    for (const some of chunk(images, AT_ONCE)) {
      await Promise.all(
        some.map(({ id, sharedBy }) => this.settle(vaultId, id, true, union([sharedBy ?? []].flat(), [page.id]))),
      )
    }
  }

  /** Decrypts an image that was stored only after a published page that shows it. */
  async followNew(vaultId: string, id: string): Promise<void> {
    const waiting = this.late.get(vaultId)
    if (waiting) return void waiting.push(id)
    const ids = [id]
    this.late.set(vaultId, ids)
    await this.context.$deviceService.sealing.inTurn(vaultId, async () => {
      this.late.delete(vaultId)
      if (!(await this.images.encryption.shouldEncrypt(vaultId))) return
      const shown = await this.listShown(vaultId)
      for (const id of ids.filter(id => shown.has(id))) await this.settle(vaultId, id, true, shown.get(id)!)
    })
  }

  /** Brings one image into the form that these published pages and its own ask for. */
  private async settle(vaultId: string, id: string, isVaultSealed: boolean, sharedBy: string[]): Promise<void> {
    const image = await this.images.table(vaultId).get(id)
    if (!image) return
    const isSealed = isVaultSealed && !(await this.isOnSharedPage(vaultId, { ...image, sharedBy }))
    const isKnown = isSealed || isEqual([image.sharedBy ?? []].flat(), sharedBy)
    if (hasForm(image, isSealed)) {
      if (!isKnown) await this.images.save(vaultId, { id, sharedBy }, quietly)
    } else if (isSealed) await this.encryptOnDisableSharing(vaultId, id)
    else await this.decryptForSharing(vaultId, id, ...sharedBy)
  }

  /** By the ids of images: the published pages that show them. */
  private async listShown(vaultId: string): Promise<Map<string, string[]>> {
    const { Documents } = this.context.$deviceService
    // What is published is not encrypted, and so it has a head.
    const published = (await Documents.listHeads(vaultId)).filter(isPublic)
    const shown = new Map<string, string[]>()
    for (const page of await Documents.table(vaultId).getExisting(published.map(({ id }) => id))) {
      for (const id of await this.listShownBy(vaultId, page)) shown.set(id, [...(shown.get(id) ?? []), page.id])
    }
    return shown
  }

  private async listShownBy(vaultId: string, page: StoredDocument): Promise<string[]> {
    const ids = collectContentIds(page.content, referencePatterns.images)
    const pictures = collectPictureAddresses(page.content)
    if (pictures.length === 0) return ids
    const images = await this.images.list(vaultId)
    const vaultFolder = this.images.vault(vaultId)?.filepath
    // Without a file here, another device has found it by its path.
    const isOwn = ({ entityId, filepath, sharedBy }: Image) =>
      entityId === page.id || (!filepath && [sharedBy].flat().includes(page.id))
    const named = pictures.flatMap(address => findPublicPicture(address, images, page, vaultFolder, isOwn)?.id ?? [])
    return union(ids, named)
  }

  decryptForSharing(vaultId: string, id: string, ...pageIds: string[]): Promise<void> {
    return this.storeAgain(vaultId, id, false, pageIds)
  }

  encryptOnDisableSharing(vaultId: string, id: string): Promise<void> {
    return this.storeAgain(vaultId, id, true)
  }

  /**
   * Stores the image anew, encrypted with a new key or open. If the cloud has the bytes and does not give them now, the
   * image waits for the next run.
   */
  private async storeAgain(vaultId: string, id: string, isSealed: boolean, pageIds: string[] = []): Promise<void> {
    const { ImageData } = this.context.$deviceService
    const { tableName, encryption, writes } = this.images
    const data = await this.bytes.read(vaultId, id)

    await writes.inTurn(vaultId, [id], async () => {
      const image = await this.images.retrieve(vaultId, id)
      if (!image) return
      const encryptionKey = isSealed ? await encryption.createEncryptionKey() : null
      if (data) await ImageData.save(vaultId, { id, data, encryptionKey }, { writeToDevice: false, encrypt: isSealed })
      else if (image.remoteUri && Boolean(image.encrypted) === isSealed) return

      const isAsInCloud = image.remoteUri && Boolean(image.hasSealedBytes) === isSealed
      const stamp = data && !isAsInCloud ? { dataStamp: createDataStamp() } : {}
      const sharedBy = pageIds.length > 0 ? pageIds : null
      const open = { ...image, ...stamp, sharedBy, encryptionKey, encryptedData: null, encrypted: isSealed }
      const record = isSealed ? await encryption.encryptContent(vaultId, open, null) : open
      await this.images
        .database(vaultId)
        .write([tableName], { source: 'device' }, transaction => transaction.table<Image>(tableName).put(record))
    })
  }
}

/** Whether the stored record and the bytes in the cloud are encrypted, or open, as asked. */
function hasForm({ encryptedData, remoteUri, hasSealedBytes }: Image, isSealed: boolean): boolean {
  return Boolean(encryptedData) === isSealed && (!remoteUri || Boolean(hasSealedBytes) === isSealed)
}

function isPublic(page: Partial<StoredDocument>): boolean {
  return publicationOf(page) !== null
}
