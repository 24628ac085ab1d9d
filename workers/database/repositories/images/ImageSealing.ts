import type { Image } from '@/shared/records'
import type { BaseIndexedDB, Fields, ProgressReporter } from '../../base/BaseIndexedDB'
import type { WorkerContext } from '../../context'

/** Images are sealed like their pages: those of a page that is published stay open. */
export class ImageSealing {
  constructor(
    private readonly context: WorkerContext,
    private readonly images: BaseIndexedDB<Image>,
  ) {}

  async isOnSharedPage(vaultId: string, image: Fields<Image>): Promise<boolean> {
    const pageId = image.entityId ?? (await this.images.table(vaultId).get(image.id))?.entityId
    const page = pageId ? await this.context.$deviceService.Documents.table(vaultId).get(pageId) : null
    return Boolean(page?.sharingUuid)
  }

  async encryptAll(vaultId: string, progress?: ProgressReporter): Promise<void> {
    progress?.increaseTotal(await this.images.table(vaultId).count())
    for await (const images of this.images.listPaginated(vaultId)) {
      for (const image of images) await this.storeAgain(vaultId, image.id, !(await this.isOnSharedPage(vaultId, image)))
      progress?.progress(images.length)
    }
  }

  /** Sealed under a new key, or open. Null when there is no such image, or no bytes of it here. */
  async storeAgain(vaultId: string, id: string, isSealed: boolean): Promise<Image | null> {
    const { ImageData } = this.context.$deviceService
    const data = await ImageData.retrieveDecryptedImage(vaultId, { id })
    if (!data) return null

    const encryptionKey = isSealed ? await this.images.encryption.createEncryptionKey() : null
    const bytes = { id, data, encryptionKey, encryptedData: null }
    await ImageData.save(vaultId, bytes, { writeToDevice: false, encrypt: isSealed })
    return this.images.writes.inTurn(vaultId, [id], () => this.saveForSharing(vaultId, id, encryptionKey))
  }

  private async saveForSharing(vaultId: string, id: string, encryptionKey: string | null): Promise<Image | null> {
    const image = await this.images.retrieve(vaultId, id)
    if (!image) return null
    const open = { ...image, encryptionKey, encryptedData: null, encrypted: encryptionKey !== null }
    const record = encryptionKey ? await this.images.encryption.encryptContent(vaultId, open, null) : open

    const { tableName } = this.images
    await this.images.database(vaultId).write([tableName], { source: 'device' }, async transaction => {
      await transaction.table<Image>(tableName).put(record)
    })
    return record
  }
}
