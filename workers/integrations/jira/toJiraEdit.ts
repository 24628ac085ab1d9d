import { difference } from 'lodash-es'
import { parseId, type JiraEdit, type JiraIssueChange } from '@/shared/jira'

/** What the person can change of an issue. */
export const editableProperties = ['status', 'assignee', 'priority', 'labels'] as const

/** Labels are sent as additions and removals, so that what others have changed meanwhile stays. */
export function toJiraEdit({ mods, old }: JiraIssueChange): JiraEdit {
  const { transition, labels, assignee, priority } = mods.properties
  const before = old.properties.labels ?? []
  const fields = {
    ...(assignee !== undefined && { assignee: assignee === null ? null : { accountId: parseId(assignee).entityId } }),
    ...(priority !== undefined && { priority: priority === null ? null : { id: parseId(priority).entityId } }),
  }
  const update = labels && {
    labels: [
      ...difference(labels, before).map(add => ({ add })),
      ...difference(before, labels).map(remove => ({ remove })),
    ],
  }
  return { transition, update, fields: Object.keys(fields).length > 0 ? fields : undefined }
}
