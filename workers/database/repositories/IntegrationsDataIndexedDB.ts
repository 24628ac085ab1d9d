import { EntityType } from '@/shared/constants'
import type { IntegrationData } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

/** The items that integrations have pulled. */
export class IntegrationsDataIndexedDB extends BaseIndexedDB<IntegrationData> {
  override readonly tableName = 'integrationsData'
  override entity = 'integrationData'
  /** Pages show issues by them. */
  override parserIndex = EntityType.INTEGRATION_DATA
}
