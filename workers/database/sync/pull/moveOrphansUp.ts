import { ChangeType, TOLD_TO_ALL, type Folder } from '@/shared/records'
import { folderOf } from '@/shared/vaultFolder'
import { idsOf } from '../../base/Fields'
import { parentsFirst } from '../../repositories/folderTree'
import { recordKey } from '../changeSets/readChangesSince'
import { readCloudStates } from '../protocol/cloudStates'
import type { Pull } from './Arrival'

/** Tells the window, and sets no time: with a new one this would win over what a person does on another device. */
const options = { clientId: TOLD_TO_ALL, updatedAt: false }

/**
 * Finds pages and folders that no tree would show, and moves them to the top of the vault. Example: one device moves a
 * page into "Trips" while another deletes that folder. Or one moves "A" into "B" and the other "B" into "A".
 *
 * `parentIds` are the folders that the rows of this pull name, "" for the top, and `deletedIds` those whose deletion is
 * about to be applied.
 */
export async function moveOrphansUp(pull: Pull, parentIds: string[], deletedIds: string[]): Promise<void> {
  if (parentIds.length + deletedIds.length === 0) return
  const { vaultId, database } = pull
  const { Projects, Documents } = pull.context.$deviceService
  const folders = new Map((await Projects.table(vaultId).list()).map(folder => [folder.id, folder]))
  const states = await readCloudStates(database, 'projects', parentIds)
  const unsent = await pull.unsent.read()

  // A folder that is only missing may still arrive, or was refused.
  function isDeleted(key: string): boolean {
    const { revision, owed } = states.get(key) ?? {}
    const isDeletedHere = owed || unsent.get(recordKey({ table: 'projects', key }))?.type === ChangeType.DELETE
    return !folders.has(key) && (revision === null || Boolean(isDeletedHere))
  }
  const going = deletedIds.filter(id => folders.has(id))
  const gone = new Set<unknown>([...parentIds.filter(isDeleted), ...going])

  for (const folder of folders.values()) {
    const isOrphan = gone.has(folder.parentId) || leadsCircle(folder, folders)
    if (isOrphan && !gone.has(folder.id)) await Projects.save(vaultId, { id: folder.id, parentId: null }, options)
  }
  await alignDirectories(pull)
  if (gone.size === 0) return
  const pages = (await Documents.table(vaultId).list()).filter(({ projectId }) => gone.has(projectId))
  const moves = idsOf(pages).map(id => ({ id, projectId: null }))
  await Documents.saveBulk(vaultId, moves, options)
}

/**
 * Whether the folder lies in a circle of folders and is the one to move out: that with the lowest id, on every device.
 */
function leadsCircle(leader: Folder, folders: Map<string, Folder>): boolean {
  const above = new Set<Folder>()
  let next = folders.get(leader.parentId ?? '')
  while (next && next.id > leader.id && !above.has(next)) {
    above.add(next)
    next = folders.get(next.parentId ?? '')
  }
  return next === leader
}

/** Moves directories on disk that could not follow before, since their new parent's directory still lay inside them. */
async function alignDirectories({ context, vaultId }: Pull): Promise<void> {
  const { Projects } = context.$deviceService
  if (!Projects.shouldWrite(vaultId, { writeToDevice: true })) return
  const folders = await Projects.table(vaultId).list()
  const paths = new Map<unknown, Folder['filepath']>(folders.map(({ id, filepath }) => [id, filepath]))
  for (const { id, parentId, filepath } of [...parentsFirst(folders)].flat()) {
    const parentPath = paths.get(parentId)
    if (!filepath || !parentPath || folderOf(filepath, context.$config.sep) === parentPath) continue
    await Projects.save(vaultId, { id, parentId }, options)
  }
}
