import { base64ToBytes, bytesToBase64 } from '@/shared/bytes'
import { largestUpload } from '@/shared/cloud/contract'
import type { Image, Vault } from '@/shared/records'
import type { BaseIndexedDB, Fields } from '../../base/BaseIndexedDB'
import type { SaveSettings } from '../../base/settings'
import type { WorkerContext } from '../../context'
import type { ImageData } from '../ImageDataIndexedDB'
import type { ImageSource } from './AttachmentWriter'

export class TooLargeForCloud extends Error {}

/**
 * Where the bytes of images are. Those of a vault in the cloud are kept in the database; those of a vault that is only a
 * folder are in their files, and in the database no longer than until the file is written.
 */
export class ImageBytes implements ImageSource {
  constructor(
    private readonly context: WorkerContext,
    private readonly images: BaseIndexedDB<Image>,
  ) {}

  /** Stores the bytes, before their records, and answers the records without them. */
  async store(vaultId: string, images: Fields<Image>[], settings: SaveSettings): Promise<Fields<Image>[]> {
    const keyed = settings.encrypt ? await this.withKeys(vaultId, images) : images
    const isKept = !isFolderOnly(this.images.vault(vaultId))
    const isWritten = this.images.shouldWrite(vaultId, settings)

    const rows = keyed.flatMap(({ id, data, encryptionKey }) => (data ? [{ id, data, encryptionKey }] : []))
    if (rows.length > 0 && (isKept || isWritten)) {
      await this.imageData.saveBulk(vaultId, rows, { writeToDevice: false, encrypt: settings.encrypt })
    }
    if (isKept) await this.takeFromDisk(vaultId, await this.selectNew(vaultId, keyed))
    const isSynced = this.images.vault(vaultId)?.type === 'remote'
    return keyed.map(({ data, ...fields }) => ({
      ...fields,
      ...(data && isWritten && { isOnDisk: false }),
      ...(data && isSynced && { dataStamp: crypto.randomUUID() }),
    }))
  }

  /** The bytes, or their sealed text. Null when they are nowhere here. Fails when they are more than the cloud takes. */
  async forCloud(vaultId: string, image: Fields<Image>, staysOpen: boolean): Promise<Uint8Array | string | null> {
    const { id, filepath, encryptionKey } = image
    const { encryption } = this.imageData
    await this.takeFromDisk(vaultId, [{ id, filepath, encryptionKey }])
    const data = await this.imageData.retrieveDecryptedImage(vaultId, image)
    if (!data) return null
    if (Math.floor((data.replace(/=+$/, '').length * 3) / 4) > largestUpload) throw new TooLargeForCloud()
    if (staysOpen || !(await encryption.shouldEncrypt(vaultId))) return base64ToBytes(data)
    return (
      (await encryption.encryptContent<ImageData>(vaultId, { id, data, encryptionKey }, null)).encryptedData ?? null
    )
  }

  /** For a vault that leaves the cloud. Fails when the cloud has bytes that are nowhere else and does not give them. */
  async takeFromCloud(vaultId: string): Promise<void> {
    for (const { id, remoteUri, isOnDisk } of await this.images.list(vaultId)) {
      if (!remoteUri || isOnDisk) continue
      const data = await this.read(vaultId, id)
      if (!data) throw new Error(`The bytes of image ${id} are only in the cloud`)
      await this.imageData.save(vaultId, { id, data }, { writeToDevice: false })
    }
  }

  /** The vault has left it. */
  async forgetCloud(vaultId: string): Promise<void> {
    for (const { id, remoteUri } of await this.images.list(vaultId)) {
      if (remoteUri) await this.images.modify(vaultId, { remoteUri: null }, { id }, { clientId: '*' })
    }
  }

  /**
   * For images whose files the vault is about to lose, or which are to go to the cloud. Answers those whose files cannot
   * be read: their bytes are nowhere else.
   */
  async takeFromDisk(vaultId: string, images: Fields<Image>[]): Promise<string[]> {
    const unread: string[] = []
    for (const image of images) {
      const { id, filepath, remoteUri, encryptionKey } = image
      if (!filepath || remoteUri || (await this.imageData.retrieve(vaultId, id))) continue
      const data = await this.imageData.readFromDisk(vaultId, { filepath })
      if (data) await this.imageData.save(vaultId, { id, data, encryptionKey }, { writeToDevice: false })
      else unread.push(id)
    }
    return unread
  }

  async readBytes(image: Image): Promise<string | Uint8Array | null> {
    const stored = await this.imageData.retrieveDecryptedImage(image.vaultId, image)
    return stored ?? this.imageData.fetchImageFromRemote(image)
  }

  /** As base64: from the database, the cloud or the file. */
  async read(vaultId: string, id: string): Promise<string | null> {
    const image = await this.images.table(vaultId).get(id)
    const bytes = await (image ? this.readBytes(image) : this.imageData.retrieveDecryptedImage(vaultId, { id }))
    if (!bytes) return image && this.imageData.readFromDisk(vaultId, image)
    return typeof bytes === 'string' ? bytes : bytesToBase64(bytes)
  }

  async markOnDisk({ id, vaultId }: Image, written: string | Uint8Array): Promise<void> {
    const { tableName } = this.images
    const isInFile = isFolderOnly(this.images.vault(vaultId))
    const tables = [tableName, this.imageData.tableName]
    await this.images.database(vaultId).write(tables, { source: 'device' }, async transaction => {
      const imageData = transaction.table<ImageData>(this.imageData.tableName)
      const stored = await imageData.get(id)
      // Newer bytes have come meanwhile; the next write takes them.
      if (stored?.data && stored.data !== written) return
      await transaction.table<Image>(tableName).update(id, { isOnDisk: true })
      if (isInFile) await imageData.delete(id)
    })
  }

  private get imageData() {
    return this.context.$deviceService.ImageData
  }

  private async selectNew(vaultId: string, images: Fields<Image>[]): Promise<Fields<Image>[]> {
    const onDisk = images.filter(({ data, isOnDisk, filepath }) => !data && isOnDisk && filepath)
    const known = await this.images.listByIds(
      vaultId,
      onDisk.map(({ id }) => id),
    )
    const knownIds = new Set(known.map(({ id }) => id))
    return onDisk.filter(({ id }) => !knownIds.has(id))
  }

  /** One key seals the name of an image and its bytes. */
  private async withKeys(vaultId: string, images: Fields<Image>[]): Promise<Fields<Image>[]> {
    const { encryption } = this.images
    if (!(await encryption.shouldEncrypt(vaultId))) return images
    const stored = await this.images.listByIds(
      vaultId,
      images.map(({ id }) => id),
    )
    const keys = new Map(stored.map(({ id, encryptionKey }) => [id, encryptionKey]))
    return Promise.all(
      images.map(async image => ({
        ...image,
        encryptionKey: keys.get(image.id) ?? image.encryptionKey ?? (await encryption.createEncryptionKey()),
      })),
    )
  }
}

function isFolderOnly(vault: Vault | null): boolean {
  return vault?.type === 'local' && Boolean(vault.filepath)
}
