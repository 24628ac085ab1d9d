import { ChangeType, type Folder } from '@/shared/records'
import { idsOf } from '../../base/Fields'
import { recordKey } from '../changeSets/readChangesSince'
import { readCloudStates } from '../protocol/cloudStates'
import type { Pull } from './Arrival'

/** The window is told. No time is set: this must not win over what a person does. */
const options = { clientId: '*', updatedAt: false }

/**
 * One device puts something into a folder that another deletes, or two put two folders into each other. No tree would
 * show it, so it moves to the top of the vault. `parentIds` are the folders that the rows of this pull name, `deletedIds`
 * those whose deletion is about to be applied.
 */
export async function adoptStrays(pull: Pull, parentIds: string[], deletedIds: string[]): Promise<void> {
  if (parentIds.length + deletedIds.length === 0) return
  const { vaultId, database } = pull
  const { Projects, Documents } = pull.context.$deviceService
  const folders = new Map((await Projects.table(vaultId).list()).map(folder => [folder.id, folder]))
  const states = await readCloudStates(database, 'projects', [...parentIds, ...deletedIds])
  const unsent = await pull.unsent.read()

  // One that is merely missing may be on its way, or was refused.
  function isDeleted(key: string): boolean {
    const { revision, owed } = states.get(key) ?? {}
    const isDeletedHere = owed || unsent.get(recordKey({ table: 'projects', key }))?.type === ChangeType.DELETE
    return !folders.has(key) && (revision === null || Boolean(isDeletedHere))
  }
  const going = deletedIds.filter(id => folders.has(id) && states.get(id)?.revision !== null)
  const gone = new Set<unknown>([...parentIds.filter(isDeleted), ...going])

  for (const folder of folders.values()) {
    const [top, ...below] = gone.has(folder.parentId) ? [folder] : circleLedBy(folder, folders)
    if (!top || gone.has(top.id)) continue
    await Projects.save(vaultId, { id: top.id, parentId: null }, options)
    // No directory could follow into the circle; now they can.
    for (const { id, parentId } of below) await Projects.save(vaultId, { id, parentId }, options)
  }
  if (gone.size === 0) return
  const pages = (await Documents.table(vaultId).list()).filter(({ projectId }) => gone.has(projectId))
  const moves = idsOf(pages).map(id => ({ id, projectId: null }))
  await Documents.saveBulk(vaultId, moves, options)
}

/** From the folder downwards. Every device must choose the same one to lead: that with the lowest id. */
function circleLedBy(leader: Folder, folders: Map<string, Folder>): Folder[] {
  const above: Folder[] = []
  let next = folders.get(leader.parentId ?? '')
  while (next && next.id > leader.id && !above.includes(next)) {
    above.unshift(next)
    next = folders.get(next.parentId ?? '')
  }
  return next === leader ? [leader, ...above] : []
}
