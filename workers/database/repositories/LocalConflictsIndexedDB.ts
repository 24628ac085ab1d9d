import type { LocalConflict } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

/** Records whose stored state and file disagree, until the user has chosen. */
export class LocalConflictsIndexedDB extends BaseIndexedDB<LocalConflict> {
  override readonly tableName = '_localConflicts'
  override entity = 'localConflicts'

  /** Nobody follows the changes of this table, so the window is told here to look at it. */
  override postprocessEntity(vaultId: string): void {
    this.context.emit('store', 'dispatch:localConflicts/checkConflicts', { vaultId })
  }
}
