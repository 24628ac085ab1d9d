import type { AppServices } from '@/services'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import type { Image } from '@/shared/records'
import { attachmentPathBase, FileFailureCode } from '@/shared/vaultFolder'

/** A picked, dropped or pasted file that is to become an image of a page. */
export interface NewImage {
  id: string
  /** The table of the record that shows it. */
  entityType: 'documents'
  entityId: string
  data: Blob
  folderId?: string | null
  name?: string
  ext?: string
}
type VaultImage = Omit<NewImage, 'data'> & { vaultId: string; name: string; ext: string }

/** In a vault with a folder the image becomes a file beside its page. */
export async function saveImageFile(services: AppServices, image: VaultImage, file: Blob): Promise<Image> {
  const { vaultId } = image
  const filepath = await freePath(services, image)
  const content = new Uint8Array(await file.arrayBuffer())
  const updatedAt = new Date().toISOString()
  const { failure } = await window.devicedriver!.Attachment.create({
    vaultId,
    filepath,
    content,
    updatedAt,
    isNew: true,
  })
  // The disk is away, or others have just moved the folder or put another file there. The database writes it when it can.
  if (failure?.code === FileFailureCode.UNAVAILABLE) return saveImageData(services, image, file)
  if (failure) throw new Error(`The file of image ${image.id} could not be written: ${failure.code}`)

  const record = { ...image, filepath, isOnDisk: true, size: file.size, createdAt: updatedAt, updatedAt }
  await services.workers.database.Images.save(vaultId, record)
  return record
}

async function freePath(services: AppServices, image: VaultImage): Promise<string> {
  const { database } = services.workers
  const { vaultId, entityType, entityId, ext } = image
  const owner = await database.retrieve<{ id: string; filepath?: string }>(vaultId, entityType, entityId)
  const vault = await database.Vaults.retrieve('', vaultId)
  const location = { vaultPath: vault?.filepath ?? '', sep: services.config.sep }

  const payload = { filepathBase: attachmentPathBase(image, owner?.filepath, location), ext: `.${ext}` }
  const path = await services.serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.GET_IMAGE_AVAILABLE_PATH, {
    payload,
  })
  if (typeof path !== 'string') throw new Error(`No path was found for image ${image.id}`)
  return path
}

/** In a vault without a folder the database keeps the bytes. It gets the file itself, which takes no time here. */
export async function saveImageData(services: AppServices, image: VaultImage, data: Blob): Promise<Image> {
  await services.workers.database.Images.save(image.vaultId, { ...image, data }, { writeToDevice: true })
  return image
}
