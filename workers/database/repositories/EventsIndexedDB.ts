import { EntityType, SearchIndex } from '@/shared/constants'
import type { StoredEvent } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'
import { HtmlParser } from '../device/parsers'

/** Events of the built-in calendar and of subscribed ones. */
export class EventsIndexedDB extends BaseIndexedDB<StoredEvent> {
  override readonly tableName = 'events'
  override entity = 'event'
  override searchIndex = SearchIndex.EVENT
  override parserIndex = EntityType.EVENT
  override parser = new HtmlParser(this.context)
}
