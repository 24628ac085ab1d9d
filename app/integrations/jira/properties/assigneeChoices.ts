/*
 * Builds the list from which an assignee is picked, with an entry for nobody at the top. The null
 * id of that entry is what changeAssignee in createIssueEdits takes as clearing the assignee.
 */
import type { JiraUserRecord } from '@/shared/jira'
import { InterfaceUserCircle } from '@/ui/icons'
import type { SelectItem } from '@/ui/select/selectItem'

export function assigneeChoices(users: JiraUserRecord[], ownId?: string): SelectItem[] {
  // Without ownId no one is marked as (You).
  const people = users.map(({ user: { accountId, displayName, avatarUrls } }) => ({
    id: accountId,
    label: accountId === ownId ? `(You) ${displayName}` : displayName,
    ...(avatarUrls?.['48x48']
      ? { img: avatarUrls['48x48'], alt: displayName }
      : { icon: { icon: InterfaceUserCircle } }),
  }))
  return [{ id: null, label: 'No Assignee', icon: { icon: InterfaceUserCircle } }, ...people]
}
