import type { AppServices } from '@/services'
import { toImageDataUrl } from '@/shared/bytes'
import { longestTransfer } from '@/shared/cloud/contract'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import type { Image } from '@/shared/records'

/**
 * An address that contains the image ("data:image/png;..."), of whichever vault: from the database, its file or the cloud.
 * Null when it cannot be had.
 */
export async function readStoredImage({ serviceRegistry }: AppServices, image: Image): Promise<string | null> {
  const { vaultId, ext } = image
  const request = { payload: { vaultId, entity: image }, callerContext: 'readStoredImage' }
  const operation = DatabaseOperation.RETRIEVE_DECRYPTED_IMAGE
  const bytes = await serviceRegistry.invoke(ServiceKey.DATABASE, operation, request, longestTransfer)
  return typeof bytes === 'string' && bytes ? toImageDataUrl(bytes, ext || 'png') : null
}
