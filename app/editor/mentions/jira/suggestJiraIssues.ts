import { h } from 'vue'
import IssueType from '@/entities/jira/IssueType.vue'
import type { AppServices } from '@/services'
import { JiraEntityType, type JiraIssueRecord } from '@/shared/jira'
import type { Suggestion } from '../../suggestions/Suggestion'
import { searchIssues } from '../searchIssues'

export async function suggestJiraIssues(
  services: AppServices,
  text: string,
  choose: (issue: JiraIssueRecord, event?: KeyboardEvent) => void,
): Promise<Suggestion[]> {
  const hits = await searchIssues(services, text, [JiraEntityType.ISSUE])
  return hits
    .flatMap(({ id }) => services.entities.jira.getById(id) ?? [])
    .map(issue => ({
      label: `${issue.key} ${issue.text}`,
      icon: () => h(IssueType, { entityId: issue.id }),
      choose: event => choose(issue, event),
    }))
}
