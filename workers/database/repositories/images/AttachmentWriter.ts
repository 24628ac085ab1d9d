import type { Image } from '@/shared/records'
import { FileFailureCode, type FileOutcome } from '@/shared/vaultFolder'
import type { AttachmentDeviceIO } from '../../device/AttachmentDeviceIO'
import type { RecordWriter } from '../../device/DeviceEntityWriter'

/** What the writer needs of the images. */
export interface ImageSource {
  /** From the database or the cloud. Null when neither has them. */
  readBytes(image: Image): Promise<string | Uint8Array | null>
  /** Notes that the file has these bytes now. */
  markOnDisk(image: Image, written: string | Uint8Array): Promise<void>
}

/** Brings the file of an image up to date. An image without bytes that we could write is left alone. */
export class AttachmentWriter implements RecordWriter<Image> {
  constructor(
    private readonly io: AttachmentDeviceIO,
    private readonly images: ImageSource,
  ) {}

  async create(image: Image, onDisk?: Image): Promise<FileOutcome | null> {
    const { vaultId, filepath, remoteUri, createdAt } = image
    if (!filepath) return null
    const content = await this.images.readBytes(image)
    if (!content) return remoteUri ? outOfReach(filepath) : null

    const outcome = await this.io.create({
      vaultId,
      filepath,
      content,
      // However often it is renamed, its file keeps this time. By that a device knows it that has not heard of the names.
      updatedAt: createdAt,
      // Earlier versions gave it the other one.
      formerTimes: [onDisk?.createdAt, onDisk?.updatedAt],
    })
    if (!outcome.failure) await this.images.markOnDisk(image, content)
    return outcome
  }

  /** One after another, since the bytes of all images may not fit into memory. */
  async createBatch(_vaultId: string, images: Image[]): Promise<(FileOutcome | null)[]> {
    const outcomes: (FileOutcome | null)[] = []
    for (const image of images) outcomes.push(await this.create(image))
    return outcomes
  }

  async update(image: Image, onDisk: Image): Promise<FileOutcome | null> {
    const { vaultId, filepath } = image
    if (!filepath) return null
    if (onDisk.filepath && onDisk.filepath !== filepath) {
      const outcome = await this.io.move({ vaultId, from: onDisk.filepath, to: filepath })
      if (outcome.failure) return outcome
      // A move succeeds even when there is no file, for example because another device has deleted the directory.
      if (!(await this.io.exists(filepath))) return this.create(image)
    }
    return image.isOnDisk && onDisk.isOnDisk ? { filepath } : this.create(image, onDisk)
  }

  async delete({ vaultId, filepath }: Image): Promise<FileOutcome | null> {
    return filepath ? this.io.delete({ vaultId, filepath }) : null
  }
}

/** The bytes are only in the cloud, which does not answer now. With this failure the write is tried again later. */
function outOfReach(filepath: string): FileOutcome {
  return { filepath, failure: { code: FileFailureCode.UNAVAILABLE, message: 'The bytes could not be loaded' } }
}
