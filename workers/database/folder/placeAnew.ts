import type { Vault } from '@/shared/records'
import { isNumberedName, withoutPageEnding } from '@/shared/vaultFolder'
import type { BaseIndexedDB, Fields } from '../base/BaseIndexedDB'
import { idsOf } from '../base/Fields'
import { parentsFirst } from '../repositories/folderTree'
import type { ImportTools } from './ImportTools'

/**
 * Moves files and directories to where their records belong. These were renamed or moved while the vault did not have its
 * folder. Parents first, since what lies in a directory moves with it.
 */
export async function placeAnew({ context, vault }: ImportTools): Promise<void> {
  const { Projects, Documents } = context.$deviceService
  for (const siblings of parentsFirst(await Projects.list(vault.id))) {
    const folders = await Projects.listByIds(vault.id, idsOf(siblings))
    await place(Projects, vault, folders, ({ id, name, parentId = null }) => ({ id, name, parentId }))
  }
  // Pages without a file get one afterwards, when all are written.
  const pages = (await Documents.list(vault.id)).filter(({ filepath }) => filepath)
  await place(Documents, vault, pages, ({ id, title, projectId = null, archived = false }) => {
    return { id, title, projectId, archived }
  })
}

/** `placeOf` answers the fields from which the path of a record is made. */
async function place<Row extends { id: string; filepath?: string | null }>(
  repository: BaseIndexedDB<Row>,
  vault: Vault,
  records: Row[],
  placeOf: (record: Row) => Fields<Row>,
): Promise<void> {
  const places = records.map(async record => {
    const base = await repository.createFilepathBase(record, placeOf(record), true, vault)
    const [path = '', wanted = ''] = [record.filepath, base].map(name => withoutPageEnding(name ?? ''))
    const isInPlace = path === wanted || isNumberedName(path, wanted)
    return path && isInPlace ? null : placeOf(record)
  })
  const misplaced = (await Promise.all(places)).filter(place => place !== null)
  await repository.saveBulk(vault.id, misplaced, { updatedAt: false })
  await repository.files.settleAll(vault.id)
}
