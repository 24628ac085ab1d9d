import { EntityType, SearchIndex } from '@/shared/constants'
import type { ChangeRecord, IntegrationData } from '@/shared/records'
import { BaseIndexedDB, type Fields } from '../base/BaseIndexedDB'
import { followGithubItem } from './integrations/followGithubItem'
import { followJiraIssue } from './integrations/followJiraIssue'

/** The items that integrations have pulled. */
export class IntegrationsDataIndexedDB extends BaseIndexedDB<IntegrationData> {
  override readonly tableName = 'integrationsData'
  override entity = 'integrationData'
  /** The converters need these items for the issues that pages show. */
  override parserIndex = EntityType.INTEGRATION_DATA
  override searchIndex = SearchIndex.INTEGRATION_DATA
  /** Labels of Linear are no results of a search, but its issues name them only by their ids. */
  override searchableEntities = ['github_Issue', 'github_PullRequest', 'jira_BIssue', 'linear_BIssue', 'linear_ALabel']

  /**
   * A change of a few fields may come after the item was deleted, and must not bring back a record of these fields
   * alone.
   */
  override settleChange(
    change: Fields<IntegrationData>,
    stored: IntegrationData | null,
  ): Fields<IntegrationData> | null {
    return !stored && !change.type && change.id.startsWith('github_') ? null : super.settleChange(change, stored)
  }

  /**
   * The window and the integrations worker each set fields of their own in `velnorMeta`, which must not replace each
   * other.
   */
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
