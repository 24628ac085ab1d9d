import { folderPathBase, pagePathBase, pathCandidates } from '@/shared/vaultFolder'
import { fileNumberOf } from '../../base/Fields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Pull } from './Arrival'
import { dayOf } from './mergeDailyDocs'

/**
 * Answers the paths that a page or folder can have: that which a page's file has on other devices, and then "Trip.md",
 * "Trip 1.md" and so on. Null for those in the archive and in a folder without a directory, and for the pages of days.
 */
export async function readNames(
  { context, vaultId }: Pull,
  { indexedDB: repository, tableName }: SyncableService,
): Promise<(record: SyncedRecord) => Generator<string, never> | null> {
  const { sep } = context.$config
  const vaultPath = repository.vault(vaultId)?.filepath ?? ''
  const folders = await context.$deviceService.Projects.table(vaultId).list()
  const folderPaths = new Map<unknown, string | null | undefined>(folders.map(({ id, filepath }) => [id, filepath]))
  const makeBase = tableName === 'documents' ? pagePathBase : folderPathBase
  return record => {
    const parentId = record['projectId'] ?? record['parentId']
    const folderPath = parentId ? folderPaths.get(parentId) : vaultPath
    if (!folderPath || dayOf(record) || record['archived']) return null
    const base = makeBase(record as object, folderPath, { vaultPath, sep })
    return pathCandidates(base, repository.fileExtension, sep, fileNumberOf(record))
  }
}
