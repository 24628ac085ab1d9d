import { blobToBytes, bytesToBase64 } from '@/shared/bytes'
import { longestTransfer } from '@/shared/cloud/contract'
import { DatagramType } from '@/shared/encryption/DatagramType'
import type { Image, SaveOptions } from '@/shared/records'
import { BaseIndexedDB, type Fields } from '../base/BaseIndexedDB'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { joinKeyAndData } from '../sealing/JoinedEncryption'

export const IMAGE_DATA = '_imageData'

/** The bytes of an image. */
export interface ImageData {
  id: string
  vaultId?: string
  /**
   * As base64, or the file that a person has chosen, as it is: reading it first would take time in which a photo that was
   * just taken is nowhere else.
   */
  data?: string | Blob | null
  /** The one that the record has, or gets in a moment. */
  dataStamp?: string
  encryptionKey?: string | null
  encryptedData?: string | null
}

export class ImageDataIndexedDB extends BaseIndexedDB<ImageData> {
  override readonly tableName = IMAGE_DATA
  override entity = 'imageData'
  override encryption = joinKeyAndData(this.context, createFieldEncryption(this.context, DatagramType.IMAGE_DATA))

  /** Answers the records as they are stored, since the cloud gets the encrypted text. */
  override async saveBulk(vaultId: string, records: Fields<ImageData>[], options?: SaveOptions): Promise<ImageData[]> {
    await super.saveBulk(vaultId, records, options).catch(async (error: unknown) => {
      // The private windows of Safari store no files.
      if (!records.some(({ data }) => data instanceof Blob)) throw error
      const texts = records.map(async record => ({ ...record, data: await toBase64(record) }))
      await super.saveBulk(vaultId, await Promise.all(texts), options)
    })
    const stored = await this.table(vaultId).getMany(records.map(({ id }) => id))
    return stored.filter(record => record !== null)
  }

  override delete(
    vaultId: string,
    image: string | Fields<ImageData>,
    options?: SaveOptions,
  ): Promise<Fields<ImageData>> {
    return super.delete(vaultId, typeof image === 'string' ? { id: image } : image, options)
  }

  /** As base64. Null when the database has no bytes of the image. */
  async retrieveDecryptedImage(vaultId: string, { id }: Pick<Image, 'id'>): Promise<string | null> {
    return toBase64(await this.retrieve(vaultId, id))
  }

  /** Reads the bytes from the image's file. Null when it cannot be read. */
  async readFromDisk(_vaultId: string, { filepath }: Pick<Image, 'filepath'>): Promise<string | null> {
    if (!filepath) return null
    return (await this.context.invoke('deviceService', 'image:read', filepath)).payload || null
  }

  /**
   * Loads the bytes from the cloud. Encrypted ones are decrypted, and come as base64. Null when the cloud does not
   * answer.
   */
  async fetchImageFromRemote(image: Image): Promise<Uint8Array | string | null> {
    if (!image.remoteUri) return null
    const callerContext = 'indexeddb/imageData fetchImageFromRemote'
    const payload = { id: image.id, vaultId: image.vaultId, dataStamp: image.dataStamp ?? '' }
    const request = { entity: 'images' as const, payload, callerContext }
    const answer = await this.context.invoke('cloudService', 'cloud retrieve', request, [], longestTransfer)
    if (!(answer instanceof Uint8Array)) return null
    if (!image.hasSealedBytes) return answer
    const [opened] = await this.open(image.vaultId, [{ id: image.id, encryptedData: new TextDecoder().decode(answer) }])
    return toBase64(opened)
  }
}

async function toBase64(image: Pick<ImageData, 'data'> | null | undefined): Promise<string | null> {
  const data = image?.data ?? null
  return data instanceof Blob ? bytesToBase64(await blobToBytes(data)) : data
}
