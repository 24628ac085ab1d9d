import type { FolderEntry } from '@/shared/vaultFolder'
import type { ImportTools } from './ImportTools'

/**
 * Has the files of images written again that are gone, while the cloud has them. When two devices move a picture at the
 * same time, another sync program can remove it at both places.
 */
export async function restorePictures(
  { context, vault, loader }: ImportTools,
  entries: readonly FolderEntry[],
): Promise<void> {
  if (vault.type !== 'remote') return
  const { Images, Documents } = context.$deviceService
  const listed = new Set(entries.map(({ filepath }) => filepath))
  const missing = (await Images.table(vault.id).list()).filter(
    ({ isOnDisk, remoteUri, filepath }) => isOnDisk && remoteUri && filepath && !listed.has(filepath),
  )
  const areThere = await Promise.all(missing.map(({ filepath }) => loader.exists(filepath!)))
  const lost = missing.filter(
    ({ id }, index) => !areThere[index] && Documents.links.listShowing(vault.id, id).length > 0,
  )
  if (lost.length === 0 || !(await loader.vaultExists(vault))) return
  await Images.saveBulk(
    vault.id,
    lost.map(({ id }) => ({ id, isOnDisk: false })),
    { updatedAt: false },
  )
}
