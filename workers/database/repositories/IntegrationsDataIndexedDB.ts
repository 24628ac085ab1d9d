import { EntityType, SearchIndex } from '@/shared/constants'
import type { IntegrationData } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

/** The items that integrations have pulled. */
export class IntegrationsDataIndexedDB extends BaseIndexedDB<IntegrationData> {
  override readonly tableName = 'integrationsData'
  override entity = 'integrationData'
  /** Pages show issues by them. */
  override parserIndex = EntityType.INTEGRATION_DATA
  override searchIndex = SearchIndex.INTEGRATION_DATA
  /** Linear's labels are no hits, but its issues know them only by id. */
  override searchableEntities = ['github_Issue', 'github_PullRequest', 'jira_BIssue', 'linear_BIssue', 'linear_ALabel']

  override initialIndexFilter(items: IntegrationData[]): IntegrationData[] {
    return items.filter(({ id }) => this.searchableEntities.includes(id.split('/')[0]!))
  }
}
