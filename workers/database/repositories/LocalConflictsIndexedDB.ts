import type { LocalConflict } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

/** Records whose stored state and file disagree, until the user has chosen. */
export class LocalConflictsIndexedDB extends BaseIndexedDB<LocalConflict> {
  override readonly tableName = '_localConflicts'
  override entity = 'localConflicts'

  /** The table is not observed, so the window would not hear of it. */
  override postprocessEntity(vaultId: string): void {
    this.context.emit('store', 'dispatch:localConflicts/checkConflicts', { vaultId })
  }
}
