import { groupBy } from 'lodash-es'
import type { Image } from '@/shared/records'
import { lastSegment, type FolderEntry } from '@/shared/vaultFolder'
import { hasOwnTime } from '../base/hasOwnTime'
import { completeSettings } from '../base/settings'
import type { WorkerContext } from '../context'
import type { DeviceLoader } from './DeviceLoader'
import type { ImportTools } from './ImportTools'
import { fromDevice } from '../base/saveOptions'

/**
 * Gives images the new paths of their files after moves that the watcher has not seen, or has seen as a deletion and a
 * new file. When the file of an image is gone and exactly one new file has its name and size, that is the one, or else
 * exactly one with its time. Its name alone tells little, since scanners and phones use theirs again. Among several nobody
 * can tell. Git writes such a file anew, and the texts that name it stay as they are.
 */
export async function followImages({ context, vault, loader }: ImportTools, attachments: FolderEntry[]): Promise<void> {
  if (!attachments.length) return
  const { $deviceService } = context
  const { Images } = $deviceService
  const nameOf = ({ filepath }: Pick<Image, 'filepath'>) => lastSegment(filepath ?? '', context.$config.sep)
  const nameAndSize = (file: Pick<Image, 'filepath' | 'size'>) => `${nameOf(file)}/${file.size}`

  const images = (await Images.list(vault.id)).filter(({ isOnDisk }) => isOnDisk)
  const known = new Set(images.map(({ filepath }) => filepath))
  const newFiles = attachments.filter(({ filepath }) => !known.has(filepath))

  const newPaths = new Map<string, string>()
  const left: string[] = []
  const follow = async (files: Record<string, FolderEntry[]>, candidates: Record<string, Image[]>) => {
    for (const [key, [file, ...others]] of Object.entries(files)) {
      const lost = await listLost(loader, candidates[key] ?? [])
      const isCertain = !others.length && new Set(lost.map(({ filepath }) => filepath)).size === 1
      if (!file || !isCertain) continue
      for (const { id, createdAt } of lost) {
        newPaths.set(id, file.filepath)
        const isWrittenAnew = Date.parse(createdAt ?? '') !== Date.parse(file.updatedAt ?? '')
        if (isWrittenAnew) left.push(id)
      }
    }
  }
  const listFree = () => {
    const found = new Set(newPaths.values())
    return newFiles.filter(({ filepath }) => !found.has(filepath))
  }
  await follow(groupBy(newFiles, nameAndSize), groupBy(images, nameAndSize))
  // The size of a file that went before its folder was listed is unknown.
  const ofUnknownSize = images.filter(({ size }) => !size)
  await follow(groupBy(listFree(), nameOf), groupBy(ofUnknownSize, nameOf))
  const renamed = listFree().filter(({ updatedAt = '' }) => hasOwnTime(Date.parse(updatedAt)))
  const waiting = images.filter(({ id }) => !newPaths.has(id))
  await follow(
    groupBy(renamed, ({ updatedAt = '' }) => Date.parse(updatedAt)),
    groupBy(waiting, ({ createdAt = '' }) => Date.parse(createdAt)),
  )
  $deviceService.Documents.links.leaveLinksTo(vault.id, left)
  if (newPaths.size) await moveImages(context, vault.id, loader, newPaths)
  const followed = images.map(image => ({ ...image, filepath: newPaths.get(image.id) ?? image.filepath }))
  await noteSizes(context, vault.id, followed, attachments)
}

/** Of files that have changed while nobody watched, or that were not listed since they were written. */
async function noteSizes(
  { $deviceService }: WorkerContext,
  vaultId: string,
  images: readonly Image[],
  attachments: readonly FolderEntry[],
): Promise<void> {
  const { Images } = $deviceService
  const sizes = new Map(attachments.map(({ filepath, size }) => [filepath, size]))
  const news = images.flatMap(({ id, filepath, size }) => {
    const present = sizes.get(filepath ?? '') ?? size
    return present === size ? [] : { id, size: present }
  })
  if (news.length === 0) return
  await Images.database(vaultId).write([Images.tableName], { source: 'device' }, async transaction => {
    for (const { id, size } of news) await transaction.table<Image>(Images.tableName).update(id, { size })
  })
}

/**
 * An image whose folder was renamed here in the meantime only seems to have lost its file. So both paths are looked at
 * once more, at a time when no folder can move.
 */
async function moveImages(
  { $deviceService }: WorkerContext,
  vaultId: string,
  loader: DeviceLoader,
  newPaths: ReadonlyMap<string, string>,
): Promise<void> {
  const { Images, Projects } = $deviceService
  await Projects.files.settleAll(vaultId)
  await Images.writes.storeInTurn(vaultId, [...newPaths.keys()], completeSettings(fromDevice), async ids => {
    if ((await Projects.files.listOwed(vaultId)).size) return []
    const drafts = await Images.writes.draftStored(vaultId, ids)
    const isMoved = await Promise.all(
      drafts.map(async ({ id, stored }) => {
        return !(await loader.exists(stored?.filepath ?? '')) && (await loader.exists(newPaths.get(id)!))
      }),
    )
    return drafts.flatMap((draft, index) => {
      const moved = { id: draft.id, filepath: newPaths.get(draft.id) }
      return isMoved[index] ? { ...draft, given: moved, fields: { ...moved } } : []
    })
  })
}

async function listLost(loader: DeviceLoader, images: Image[]): Promise<Image[]> {
  const isThere = await Promise.all(images.map(({ filepath }) => loader.exists(filepath ?? '')))
  return images.filter((_image, index) => !isThere[index])
}
