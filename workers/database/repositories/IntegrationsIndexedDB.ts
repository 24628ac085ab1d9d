import type { Integration } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

/** The connected accounts and calendar sources of a vault. */
export class IntegrationsIndexedDB extends BaseIndexedDB<Integration> {
  override readonly tableName = 'integrations'
  override entity = 'integration'
}
