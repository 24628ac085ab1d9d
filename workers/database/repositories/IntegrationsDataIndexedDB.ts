import { EntityType, SearchIndex } from '@/shared/constants'
import type { ChangeRecord, IntegrationData } from '@/shared/records'
import { BaseIndexedDB, type Fields } from '../base/BaseIndexedDB'
import { followGithubItem } from './integrations/followGithubItem'
import { followJiraIssue } from './integrations/followJiraIssue'

/** The items that integrations have pulled. */
export class IntegrationsDataIndexedDB extends BaseIndexedDB<IntegrationData> {
  override readonly tableName = 'integrationsData'
  override entity = 'integrationData'
  /** Pages show issues by them. */
  override parserIndex = EntityType.INTEGRATION_DATA
  override searchIndex = SearchIndex.INTEGRATION_DATA
  /** Linear's labels are no hits, but its issues know them only by id. */
  override searchableEntities = ['github_Issue', 'github_PullRequest', 'jira_BIssue', 'linear_BIssue', 'linear_ALabel']

  /** Marks and lists of an item that is gone must not bring a stump of it back. */
  override settleChange(
    change: Fields<IntegrationData>,
    stored: IntegrationData | null,
  ): Fields<IntegrationData> | null {
    return !stored && !change.type && change.id.startsWith('github_') ? null : super.settleChange(change, stored)
  }

  /** Window and runner each set marks of their own. */
  override mergeFields(change: Fields<IntegrationData>, stored: IntegrationData | null): Fields<IntegrationData> {
    if (!change.velnorMeta) return change
    return { ...change, velnorMeta: { ...(stored?.velnorMeta as object), ...change.velnorMeta } }
  }

  override subprocessRemoteChanges(vaultId: string, change: ChangeRecord<IntegrationData>): Promise<void> {
    return followGithubItem(this.context, vaultId, change)
  }

  override subprocessLocalChanges(vaultId: string, change: ChangeRecord<IntegrationData>): Promise<void> {
    return followJiraIssue(this.context, vaultId, change)
  }

  override initialIndexFilter(items: IntegrationData[]): IntegrationData[] {
    return items.filter(({ id }) => this.searchableEntities.includes(id.split('/')[0]!))
  }
}
