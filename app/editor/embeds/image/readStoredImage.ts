import type { AppServices } from '@/services'
import { toDataUrl, toImageDataUrl } from '@/shared/bytes'
import { longestTransfer } from '@/shared/cloud/contract'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import type { Image } from '@/shared/records'
import { addressOf } from './loadPicture'

/**
 * An address that contains the image ("data:image/png;..."), of whichever vault: from the database, its file or the cloud.
 * Null when it cannot be had.
 */
export async function readStoredImage(services: AppServices, image: Image): Promise<string | null> {
  const bytes = await findBytes(services, image)
  return bytes instanceof Blob ? toDataUrl(bytes) : bytes
}

/** The same for an element that shows it, which lets go of the address later. */
export async function showStoredImage(services: AppServices, image: Image): Promise<string> {
  const bytes = await findBytes(services, image)
  return (bytes instanceof Blob ? addressOf(bytes) : bytes) ?? ''
}

async function findBytes({ serviceRegistry }: AppServices, image: Image): Promise<Blob | string | null> {
  const { vaultId, ext } = image
  const request = { payload: { vaultId, entity: image }, callerContext: 'readStoredImage' }
  const operation = DatabaseOperation.RETRIEVE_DECRYPTED_IMAGE
  const bytes = await serviceRegistry.invoke(ServiceKey.DATABASE, operation, request, longestTransfer)
  if (bytes instanceof Blob) return bytes
  return typeof bytes === 'string' && bytes ? toImageDataUrl(bytes, ext || 'png') : null
}
