import { pick } from 'lodash-es'
import { EntityType, FolderType } from '@/shared/constants'
import type { Folder } from '@/shared/records'
import type { FolderEntry } from '@/shared/vaultFolder'
import type { Fields } from '../base/BaseIndexedDB'
import type { FolderFile } from './findChanges'
import type { ImportTools } from './ImportTools'
import { fromDevice } from '../base/saveOptions'

/** Stores the records of folders that lie in the vault. All at once, since their paths are known. */
export async function importFolders({ context, vault }: ImportTools, folders: FolderFile[]): Promise<void> {
  if (!folders.length) return
  const { pathHistory } = context.$deviceService.vaultDatabases.require(vault.id)
  const records = folders.map(folder => ({
    ...toFolderRecord(folder),
    ...pathHistory.restore(folder.id),
    filepath: folder.entry.filepath,
  }))
  await context.$deviceService.Projects.saveBulk(vault.id, records, fromDevice)
}

export function toFolderRecord({ entry, id, parentId, stored }: FolderFile): Fields<Folder> {
  const { name, order, createdAt, updatedAt } = entry
  return {
    id,
    parentId,
    name: stored?.name ?? name,
    order: stored?.order ?? order,
    createdAt: stored?.createdAt ?? createdAt,
    updatedAt,
    type: stored?.type ?? FolderType.FOLDER,
    ...readFolderSettings(entry.properties),
  }
}

/** What a folder's ".velnor.yaml" says of it; nothing when there is none. */
export function readFolderSettings(properties: FolderEntry['properties']): Partial<Folder> {
  if (!properties) return {}
  const { type, icon } = properties
  return {
    properties,
    ...(Boolean(type) && { type: type === FolderType.PROJECT ? type : FolderType.FOLDER }),
    ...(typeof icon === 'string' && icon && { icon }),
  }
}

/** Tells the converters where media files lie, so that "![[photo.png]]" in a page finds its file. */
export async function indexAttachments({ context, vault }: ImportTools, attachments: FolderEntry[]): Promise<void> {
  if (!attachments.length) return
  const entity = attachments.map(file => ({
    ...pick(file, 'id', 'filepath', 'name', 'updatedAt', 'size'),
    vaultId: vault.id,
  }))
  await context.invoke('utils', 'utils index entity', { vaultId: vault.id, type: EntityType.DEVICE_MEDIA, entity })
}
