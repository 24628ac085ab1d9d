import { groupBy } from 'lodash-es'
import type { Image } from '@/shared/records'
import { lastSegment, type FolderEntry } from '@/shared/vaultFolder'
import type { DeviceLoader } from './DeviceLoader'
import type { ImportTools } from './ImportTools'
import { fromDevice } from './saveOptions'

/**
 * Lets images follow files that were moved unseen, or as a deletion and a new file: when the file of an image is gone, it
 * is the one of the same name that has turned up elsewhere. Where several have that name nobody can tell.
 */
export async function followImages({ context, vault, loader }: ImportTools, attachments: FolderEntry[]): Promise<void> {
  if (!attachments.length) return
  const { Images } = context.$deviceService
  const nameOf = ({ filepath }: { filepath?: string | null }) => lastSegment(filepath ?? '', context.$config.sep)

  const images = (await Images.list(vault.id)).filter(({ isOnDisk }) => isOnDisk)
  const known = new Set(images.map(({ filepath }) => filepath))
  const newFiles = attachments.filter(({ filepath }) => !known.has(filepath))
  const imagesByName = groupBy(images, nameOf)

  const moved: Pick<Image, 'id' | 'filepath'>[] = []
  for (const [name, [file, ...others]] of Object.entries(groupBy(newFiles, nameOf))) {
    const lost = await listLost(loader, imagesByName[name] ?? [])
    const isCertain = !others.length && new Set(lost.map(({ filepath }) => filepath)).size === 1
    if (file && isCertain) moved.push(...lost.map(({ id }) => ({ id, filepath: file.filepath })))
  }
  if (moved.length) await Images.saveBulk(vault.id, moved, fromDevice)
}

async function listLost(loader: DeviceLoader, images: Image[]): Promise<Image[]> {
  const isThere = await Promise.all(images.map(({ filepath }) => loader.exists(filepath ?? '')))
  return images.filter((_image, index) => !isThere[index])
}
