import type { PathEvent } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import { DeviceLoader } from './DeviceLoader'
import { fromDevice } from '../base/saveOptions'
import { createDataStamp } from '../repositories/images/dataStamp'

/**
 * The database has a copy of the images that pages show. This reads those again that another program has changed, or has
 * taken away for a while, as Git does when it changes to another branch and back.
 */
export async function refreshImages(context: WorkerContext, vaultId: string, events: PathEvent[]): Promise<void> {
  const changed = events.filter(({ event, entity }) => event !== 'delete' && entity === 'attachment')
  if (!changed.length) return
  const { Images } = context.$deviceService
  const loader = new DeviceLoader(context)
  const files = new Map(
    changed.map(({ event, path, data }) => [path, { isNew: event === 'add', time: data.updatedAt, size: data.size }]),
  )
  const images = await Images.listByFilepath(vaultId, [...files.keys()])
  const read = await Promise.all(
    images.map(async ({ id, filepath, createdAt }) => {
      const { isNew, time, size } = files.get(filepath ?? '')!
      // The record of an image that is new here was made with its file.
      const isKnown = isNew && time === createdAt
      const data = isKnown ? '' : await loader.readAttachment(filepath ?? '')
      // The window is not told of a new time alone.
      return { id, size, createdAt: time, updatedAt: time, dataStamp: createDataStamp(), data }
    }),
  )
  const withBytes = read.filter(({ data }) => data !== '')
  if (withBytes.length) await Images.saveBulk(vaultId, withBytes, fromDevice)
}
