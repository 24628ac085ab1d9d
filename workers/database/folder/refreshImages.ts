import type { PathEvent } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import { DeviceLoader } from './DeviceLoader'
import { fromDevice } from '../base/saveOptions'
import { createDataStamp } from '../repositories/images/dataStamp'

/** The database has a copy of the images that pages show. This reads those again that another program has changed. */
export async function refreshImages(context: WorkerContext, vaultId: string, events: PathEvent[]): Promise<void> {
  const changed = events.filter(({ event, entity }) => event === 'change' && entity === 'attachment')
  if (!changed.length) return
  const { Images } = context.$deviceService
  const loader = new DeviceLoader(context)
  const images = await Images.listByFilepath(
    vaultId,
    changed.map(({ path }) => path),
  )
  const read = await Promise.all(
    images.map(async ({ id, filepath }) => {
      const updatedAt = changed.find(({ path }) => path === filepath)?.data.updatedAt
      // The window is not told of a new time alone.
      return {
        id,
        createdAt: updatedAt,
        updatedAt,
        dataStamp: createDataStamp(),
        data: await loader.readAttachment(filepath ?? ''),
      }
    }),
  )
  const withBytes = read.filter(({ data }) => data !== '')
  if (withBytes.length) await Images.saveBulk(vaultId, withBytes, fromDevice)
}
