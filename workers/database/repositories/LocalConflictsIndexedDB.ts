import type { LocalConflict } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

/**
 * Records whose stored state and file disagree, until the user has chosen. Nothing writes them any more, since the two are
 * joined. The table, the window's store and dialog, and the operations that accept one side are left over from then.
 */
export class LocalConflictsIndexedDB extends BaseIndexedDB<LocalConflict> {
  override readonly tableName = '_localConflicts'
  override entity = 'localConflicts'

  /** Nobody follows the changes of this table, so the window is told here to look at it. */
  override postprocessEntity(vaultId: string): void {
    this.context.emit('store', 'dispatch:localConflicts/checkConflicts', { vaultId })
  }
}
