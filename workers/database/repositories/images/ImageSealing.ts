import { chunk } from 'lodash-es'
import {
  collectContentIds,
  collectPictureAddresses,
  findAddressedFile,
  findImageByName,
  referencePatterns,
} from '@/shared/pageHtml/patterns'
import type { Image, StoredDocument } from '@/shared/records'
import type { BaseIndexedDB, Fields, ProgressReporter } from '../../base/BaseIndexedDB'
import type { WorkerContext } from '../../context'
import { createDataStamp } from './dataStamp'
import type { ImageBytes } from './ImageBytes'

const AT_ONCE = 5

/** Encrypts images as their vault asks for. Those of a published page stay open, since its readers have no keys. */
export class ImageSealing {
  constructor(
    private readonly context: WorkerContext,
    private readonly images: BaseIndexedDB<Image>,
    private readonly bytes: ImageBytes,
  ) {}

  async isOnSharedPage(vaultId: string, image: Fields<Image>): Promise<boolean> {
    const { entityId, sharedBy } = { ...(await this.images.table(vaultId).get(image.id)), ...image }
    const pageIds = [entityId, sharedBy].flatMap(id => id || [])
    const pages = await this.context.$deviceService.Documents.table(vaultId).getExisting(pageIds)
    return pages.some(({ sharingUuid }) => sharingUuid)
  }

  /** Encrypts or decrypts every image that is not as its vault and its page ask for. */
  async encryptAll(vaultId: string, progress?: ProgressReporter): Promise<void> {
    const images = await this.images.table(vaultId).list()
    const isVaultSealed = await this.images.encryption.shouldEncrypt(vaultId)
    progress?.increaseTotal(images.length)
    for (const some of chunk(images, AT_ONCE)) {
      await Promise.all(
        some.map(async image => {
          if (hasForm(image, isVaultSealed)) return
          const isSealed = isVaultSealed && !(await this.isOnSharedPage(vaultId, image))
          if (hasForm(image, isSealed)) return
          await (isSealed ? this.encryptOnDisableSharing(vaultId, image.id) : this.storeAgain(vaultId, image.id, false))
        }),
      )
      progress?.progress(some.length)
    }
  }

  /** Decrypts the images that a page shows when it is published. Some of them may belong to other pages. */
  async decryptAttachmentsOnEnableSharing(vaultId: string, page: StoredDocument): Promise<void> {
    const ids = collectContentIds(page.content, referencePatterns.images)
    const pictures = collectPictureAddresses(page.content)
    if (pictures.length > 0) {
      const images = await this.images.list(vaultId)
      ids.push(...pictures.flatMap(address => this.findPicture(images, page, address)?.id ?? []))
    }
    const sealed = (await this.images.table(vaultId).getExisting(ids)).filter(image => !hasForm(image, false))
    for (const some of chunk(sealed, AT_ONCE)) {
      await Promise.all(some.map(({ id }) => this.decryptForSharing(vaultId, id, page.id)))
    }
  }

  /**
   * Finds the image that an address such as "img/photo.png" means, seen from the page's file. If there is none, only
   * images of the page itself are found by their name: a private picture elsewhere may have the same name.
   */
  private findPicture(images: Image[], { id, filepath }: StoredDocument, address: string): Image | undefined {
    const { sep } = this.context.$config
    const withSlashes = (path: string) => (sep === '/' ? path : path.replaceAll(sep, '/'))
    const file = filepath && findAddressedFile(address, withSlashes(filepath))
    const there = file ? images.find(image => image.filepath && withSlashes(image.filepath) === file) : undefined
    const own = images.filter(({ entityId }) => entityId === id)
    return there ?? findImageByName(own, address, id)
  }

  decryptForSharing(vaultId: string, id: string, pageId: string): Promise<void> {
    return this.storeAgain(vaultId, id, false, pageId)
  }

  encryptOnDisableSharing(vaultId: string, id: string): Promise<void> {
    return this.storeAgain(vaultId, id, true)
  }

  /**
   * Stores the image anew, encrypted with a new key or open. If the cloud has the bytes and does not give them now, the
   * image waits for the next run.
   */
  private async storeAgain(
    vaultId: string,
    id: string,
    isSealed: boolean,
    sharedBy: string | null = null,
  ): Promise<void> {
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
