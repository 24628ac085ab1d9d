import type { Vault } from '@/shared/records'
import type { BaseIndexedDB, ProgressReporter } from '../BaseIndexedDB'

export interface SyncedCount {
  written: number
  failed: number
}

type Needs = 'tableName' | 'table' | 'listPaginated' | 'rewrite' | 'files'
type SyncedTable<Row extends { id: string }> = Pick<BaseIndexedDB<Row>, Needs>

/** Writes every record of a vault to its folder, those without a path under a new one. */
export async function syncAllToDevice<Row extends { id: string }>(
  repository: SyncedTable<Row>,
  vault: Vault,
  progress?: ProgressReporter,
): Promise<SyncedCount> {
  const count: SyncedCount = { written: 0, failed: 0 }
  progress?.increaseTotal(await repository.table(vault.id).count())
  for await (const page of repository.listPaginated(vault.id)) {
    if (page.length === 0) break
    const written = await writePage(
      repository,
      vault.id,
      page.map(({ id }) => id),
    )
    count.written += written
    count.failed += page.length - written
    progress?.progress(page.length)
  }
  return count
}

/** Of one page of the list. A failure does not keep the next pages from being written. */
async function writePage<Row extends { id: string }>(
  repository: SyncedTable<Row>,
  vaultId: string,
  ids: string[],
): Promise<number> {
  try {
    await repository.rewrite(vaultId, ids)
    const owed = await repository.files.settle(vaultId, ids)
    return ids.length - owed
  } catch (error) {
    console.error(`Records of ${repository.tableName} could not be written to the folder of vault ${vaultId}`, error)
    return 0
  }
}
