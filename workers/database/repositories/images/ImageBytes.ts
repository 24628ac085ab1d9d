import { base64ToBytes, bytesToBase64 } from '@/shared/bytes'
import { largestUpload } from '@/shared/cloud/contract'
import { TOLD_TO_ALL, type GivenImage, type Image, type Vault } from '@/shared/records'
import type { BaseIndexedDB, Fields } from '../../base/BaseIndexedDB'
import type { SaveSettings } from '../../base/settings'
import type { WorkerContext } from '../../context'
import type { ImageData } from '../ImageDataIndexedDB'
import type { ImageSource } from './AttachmentWriter'
import { createDataStamp } from './dataStamp'

/** How often a file is looked for that gets one name after the other. */
const ATTEMPTS = 3

export class TooLargeForCloud extends Error {}

/**
 * Stores and finds the bytes of images. In a cloud vault they are kept in the database. In a vault that is only a
 * folder they are in the files, and in the database no longer than until the file is written.
 */
export class ImageBytes implements ImageSource {
  constructor(
    private readonly context: WorkerContext,
    private readonly images: BaseIndexedDB<Image>,
  ) {}

  /** Stores the bytes, before their records, and answers the records without them. */
  async store(vaultId: string, images: Fields<GivenImage>[], settings: SaveSettings): Promise<Fields<Image>[]> {
    const keyed = settings.encrypt ? await this.withKeys(vaultId, images) : images
    const isKept = !isFolderOnly(this.images.vault(vaultId))
    const isWritten = this.images.shouldWrite(vaultId, settings)
    const dataStamp = this.images.vault(vaultId)?.type === 'remote' ? createDataStamp() : undefined

    const rows = keyed.flatMap(({ id, data, encryptionKey }) => (data ? [{ id, data, encryptionKey, dataStamp }] : []))
    if (rows.length > 0 && (isKept || isWritten)) {
      await this.imageData.saveBulk(vaultId, rows, { writeToDevice: false, encrypt: settings.encrypt })
    }
    if (isKept) await this.copyFromDisk(vaultId, await this.selectNew(vaultId, keyed))
    return keyed.map(({ data, ...fields }) => ({
      ...fields,
      ...(data && isWritten && { isOnDisk: false }),
      ...(data && dataStamp && { dataStamp }),
    }))
  }

  /**
   * The bytes for an upload, or their encrypted text. Null when this device does not have them. Throws when they are
   * more than the cloud accepts.
   */
  async forCloud(vaultId: string, image: Fields<Image>, staysOpen: boolean): Promise<Uint8Array | string | null> {
    const { id, encryptionKey, isOnDisk } = image
    const { encryption } = this.imageData
    // The file may still have the bytes that another device has just replaced.
    if (isOnDisk) await this.copyMoving(vaultId, image)
    const data = await this.imageData.retrieveDecryptedImage(vaultId, image)
    if (!data) return null
    if (Math.floor((data.replace(/={1,2}$/, '').length * 3) / 4) > largestUpload) throw new TooLargeForCloud()
    if (staysOpen || !(await encryption.shouldEncrypt(vaultId))) return base64ToBytes(data)
    return (
      (await encryption.encryptContent<ImageData>(vaultId, { id, data, encryptionKey }, null)).encryptedData ?? null
    )
  }

  /**
   * Copies bytes that are only in the cloud into the database, for a vault that leaves the cloud. Throws when the cloud
   * does not give them.
   */
  async copyFromCloud(vaultId: string): Promise<void> {
    for (const { id, remoteUri, isOnDisk } of await this.images.list(vaultId)) {
      if (!remoteUri || isOnDisk) continue
      const data = await this.read(vaultId, id)
      if (!data) throw new Error(`The bytes of image ${id} are only in the cloud`)
      await this.imageData.save(vaultId, { id, data }, { writeToDevice: false })
    }
  }

  /** For a vault that has left the cloud. */
  async forgetCloud(vaultId: string): Promise<void> {
    for (const { id, remoteUri } of await this.images.list(vaultId)) {
      if (remoteUri) await this.images.modify(vaultId, { remoteUri: null }, { id }, { clientId: TOLD_TO_ALL })
    }
  }

  /**
   * Copies the bytes of files into the database, for a vault that gives up its folder, or for an upload. Answers the
   * ids of images whose files cannot be read.
   */
  async copyFromDisk(vaultId: string, images: Fields<GivenImage>[]): Promise<string[]> {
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

  /** Copies the bytes of a file that may not be where its record says yet, since it or its folder has a new name. */
  private async copyMoving(vaultId: string, { id, filepath, encryptionKey }: Fields<Image>): Promise<void> {
    const { Projects } = this.context.$deviceService
    for (let attempt = 1, path = filepath; attempt <= ATTEMPTS; attempt++) {
      const unread = await this.copyFromDisk(vaultId, [{ id, filepath: path, encryptionKey }])
      if (unread.length === 0) return
      await Projects.files.settleAll(vaultId)
      await this.images.files.settle(vaultId, [id])
      path = (await this.images.table(vaultId).get(id))?.filepath
    }
  }

  /**
   * Whether this device has the bytes that the record names, and not only the cloud. The file itself is not looked for: it
   * may be on its way to another place.
   */
  async areHere(vaultId: string, { id, filepath, isOnDisk }: Fields<Image>): Promise<boolean> {
    return Boolean(isOnDisk && filepath) || (await this.imageData.retrieveDecryptedImage(vaultId, { id })) !== null
  }

  async readBytes(image: Image): Promise<string | Uint8Array | null> {
    const stored = await this.imageData.retrieveDecryptedImage(image.vaultId, image)
    return stored ?? this.imageData.fetchImageFromRemote(image)
  }

  /** The file that a person has chosen, as long as it is kept as such, or else base64. */
  async readForWindow(vaultId: string, id: string): Promise<Blob | string | null> {
    return (await this.imageData.retrieve(vaultId, id))?.data ?? this.read(vaultId, id)
  }

  /** As base64: from the database, the cloud or the file. */
  async read(vaultId: string, id: string): Promise<string | null> {
    const image = await this.images.table(vaultId).get(id)
    const bytes = await (image ? this.readBytes(image) : this.imageData.retrieveDecryptedImage(vaultId, { id }))
    if (!bytes) return image && this.imageData.readFromDisk(vaultId, image)
    return typeof bytes === 'string' ? bytes : bytesToBase64(bytes)
  }

  async markOnDisk({ id, vaultId, dataStamp }: Image, written: string | Uint8Array): Promise<void> {
    const { tableName } = this.images
    const isInFile = isFolderOnly(this.images.vault(vaultId))
    const tables = [tableName, this.imageData.tableName]
    await this.images.database(vaultId).write(tables, { source: 'device' }, async transaction => {
      const imageData = transaction.table<ImageData>(this.imageData.tableName)
      const stored = await imageData.get(id)
      // The image got other bytes during the write. The next write puts them into the file. A chosen file is its first.
      if (typeof stored?.data === 'string' && stored.data !== written) return
      const images = transaction.table<Image>(tableName)
      if ((await images.get(id))?.dataStamp !== dataStamp) return
      // Its size is told when its folder is listed next.
      await images.update(id, { isOnDisk: true, size: undefined })
      if (isInFile) await imageData.delete(id)
    })
  }

  private get imageData() {
    return this.context.$deviceService.ImageData
  }

  private async selectNew(vaultId: string, images: Fields<GivenImage>[]): Promise<Fields<GivenImage>[]> {
    const onDisk = images.filter(({ data, isOnDisk, filepath }) => !data && isOnDisk && filepath)
    const known = await this.images.listByIds(
      vaultId,
      onDisk.map(({ id }) => id),
    )
    const knownIds = new Set(known.map(({ id }) => id))
    return onDisk.filter(({ id }) => !knownIds.has(id))
  }

  /** The record of an image and its bytes are encrypted with the same key. */
  private async withKeys(vaultId: string, images: Fields<GivenImage>[]): Promise<Fields<GivenImage>[]> {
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
