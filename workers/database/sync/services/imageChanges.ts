import { runsInBrowser } from '@/shared/platform'
import { ChangeType } from '@/shared/records'
import type { WorkerContext } from '../../context'
import { TooLargeForCloud } from '../../repositories/images/ImageBytes'
import type { LocalChange } from './SyncableService'

/** Adds the bytes to the change of an image if they are new. A new image without any bytes is not sent. */
export async function attachImageBytes(context: WorkerContext, vaultId: string, change: LocalChange): Promise<boolean> {
  const { type, key: id, obj: image, fields } = change
  if (!image || (type === ChangeType.UPDATE && !fields.includes('dataStamp'))) return true

  const { bytes, sealing } = context.$deviceService.Images
  const staysOpen = await sealing.isOnSharedPage(vaultId, { id })
  const data = await bytes.forCloud(vaultId, image, staysOpen).catch((error: unknown) => {
    if (!(error instanceof TooLargeForCloud)) throw error
    change.isTooLarge = true
    return null
  })
  if (change.isTooLarge) return true
  if (data) Object.assign(change, { data, obj: { ...image, hasSealedBytes: typeof data === 'string' } })
  // Another device may still have the bytes that the stamp names.
  else if (change.isLost) change.obj = { ...image, dataStamp: null }
  return Boolean(data || image['remoteUri'] || type === ChangeType.UPDATE)
}

/** Deletes the bytes from the database once they are in the cloud, unless the image has a file. */
export async function dropSentBytes(context: WorkerContext, vaultId: string, change: LocalChange): Promise<void> {
  const { type, key, obj: sent, data } = change
  if (type !== ChangeType.CREATE || !data || sent?.['remoteUri']) return
  const { Images, ImageData } = context.$deviceService
  const image = await Images.table(vaultId).get(key)
  const isAsSent = image?.dataStamp === sent?.['dataStamp']
  if (!image?.remoteUri || image.filepath || !isAsSent) return
  // A browser keeps what it has loaded once, and shows it without a network.
  if (runsInBrowser(context.$config)) await ImageData.fetchImageFromRemote(image)
  await ImageData.delete(vaultId, key)
}
