import type { StoredEvent } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

export class GoogleCalendarEventsIndexedDB extends BaseIndexedDB<StoredEvent> {
  override readonly tableName = 'googleCalendarEvents'
  override entity = 'event'
}
