import { SearchIndex } from '@/shared/constants'
import type { ChangeRecord, StoredEvent } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

export class GoogleCalendarEventsIndexedDB extends BaseIndexedDB<StoredEvent> {
  override readonly tableName = 'googleCalendarEvents'
  override entity = 'event'
  override searchIndex = SearchIndex.EVENT

  /** The events of all calendars are listed, and so indexed, together with the vault's own. */
  override initialIndex(): Promise<void> {
    return Promise.resolve()
  }

  override subprocessLocalChanges(vaultId: string, change: ChangeRecord<StoredEvent>): void {
    this.subprocessRemoteChanges(vaultId, change)
  }

  /** The host reminds of these events too. */
  override subprocessRemoteChanges(vaultId: string, change: ChangeRecord<StoredEvent>): void {
    this.context.$deviceService.shownEvents.followEvent(vaultId, change)
    this.context.emit('deviceService', 'notification:updateEvent', { vaultId, change })
  }
}
