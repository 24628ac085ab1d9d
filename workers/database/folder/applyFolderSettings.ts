import { FolderType } from '@/shared/constants'
import type { Folder } from '@/shared/records'
import { FOLDER_CONFIG_FILE, type PathEvent } from '@/shared/vaultFolder'
import type { Fields } from '../base/BaseIndexedDB'
import type { WorkerContext } from '../context'
import { DeviceLoader } from './DeviceLoader'
import { readFolderSettings } from './importFolders'
import { fromDevice } from '../base/saveOptions'

/**
 * Applies changes of ".velnor.yaml" files to the records of their folders. Other configuration files are left alone.
 */
export async function applyFolderSettings(context: WorkerContext, vaultId: string, events: PathEvent[]): Promise<void> {
  const configs = new Map(
    events.filter(({ path }) => path.endsWith(FOLDER_CONFIG_FILE)).map(({ data, path }) => [data.dir, path]),
  )
  if (!configs.size) return
  const { Projects } = context.$deviceService
  const folders = await Projects.listByFilepath(vaultId, [...configs.keys()])
  const paths = folders.map(folder => configs.get(folder.filepath ?? '') ?? '')
  const files = await new DeviceLoader(context).readBatch(paths.map(filepath => ({ filepath })))

  const changes = folders.flatMap((folder, index) => {
    const file = files[index]
    if (file?.failure?.code === 'missing') return [withoutSettings(folder)]
    return file && !file.failure ? [withSettings(folder, file.properties ?? {})] : []
  })
  await Projects.saveBulk(vaultId, changes, fromDevice)
}

function withSettings(folder: Folder, header: Record<string, unknown>): Fields<Folder> {
  return { id: folder.id, ...readFolderSettings({ ...folder.properties, ...header }) }
}

/** A project whose settings file was deleted becomes a plain folder. */
function withoutSettings({ id }: Folder): Fields<Folder> {
  return { id, type: FolderType.FOLDER, properties: null }
}
