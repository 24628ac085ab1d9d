/*
 * Turns Jira issues into the rows of a list with a section for each status. Issues are first
 * wrapped by toListedIssue, then filtered and sorted, and buildJiraRows comes last, because within
 * a section it keeps the order it is given. The functions share no state and leave the issue
 * arrays passed to them unchanged.
 */
import { parseId, type JiraIssueRecord, type JiraStatusRecord, type JiraUser } from '@/shared/jira'
import { compareNames } from '@/shared/names/compareNames'
import type { ListRow } from '../../list/useListSelection'
import type { JiraTabData } from '../tab/JiraTabData'

/** An issue with what it is found and ordered by, which is worked out once. */
export interface ListedIssue {
  issue: JiraIssueRecord
  assignee?: JiraUser
  searched: string
}

export interface JiraListRow extends ListRow {
  issue?: JiraIssueRecord
  section?: { record: JiraStatusRecord; count: number; collapsed: boolean }
}

const heights = { HEADER: 47, ITEM: 32, AFTER_SECTION: 8 }

const byTitle = (a: ListedIssue, b: ListedIssue) => compareNames(a.issue.text, b.issue.text)
/**
 * Without a priority the number is 1e9, beyond the usual ids. Since the ordering below puts high
 * numbers first, ids 1 and 3 and a missing one come out as missing, 3, 1 when ascending and as 1,
 * 3, missing when descending.
 */
const priorityOf = ({ issue: { properties } }: ListedIssue) =>
  properties.priority ? Number(parseId(properties.priority).entityId) : 1e9
const orderings: Record<string, typeof byTitle> = {
  // Length decides first, so A-9 stands before A-10 whatever compareNames makes of the digits.
  key: ({ issue: a }, { issue: b }) => a.key.length - b.key.length || compareNames(a.key, b.key),
  date: ({ issue: a }, { issue: b }) => Date.parse(a.properties.updated) - Date.parse(b.properties.updated),
  createdAt: ({ issue: a }, { issue: b }) => Date.parse(a.properties.created) - Date.parse(b.properties.created),
  assignee: (a, b) => compareNames(a.assignee?.displayName ?? '', b.assignee?.displayName ?? ''),
  priority: (a, b) => priorityOf(b) - priorityOf(a),
}

export function toListedIssue(issue: JiraIssueRecord, assignee?: JiraUser): ListedIssue {
  return {
    issue,
    assignee,
    searched: `${issue.key} ${issue.text} ${assignee?.displayName ?? 'unassigned'}`.toLowerCase(),
  }
}

export function sortIssues(issues: ListedIssue[], sortBy: string, isAscending: boolean): ListedIssue[] {
  // A sortBy that has no ordering here falls back to the title.
  const compare = orderings[sortBy] ?? byTitle
  // Descending swaps the arguments and does not reverse the result, so issues that compare as
  // equal keep their incoming order both ways.
  return issues.toSorted(isAscending ? compare : (a, b) => compare(b, a))
}

export function filterIssues(
  issues: ListedIssue[],
  query: string,
  { displayAll, filterByAssignee }: Pick<JiraTabData, 'displayAll' | 'filterByAssignee'>,
  ownId?: string,
): ListedIssue[] {
  // A blank query matches nothing and gives no words, and then every issue passes the test on
  // words.
  const words = query.toLowerCase().match(/\S+/g) ?? []
  const wanted = new Set(filterByAssignee)
  return issues.filter(({ assignee, searched }) => {
    // Null is also what filterByAssignee holds for unassigned issues. It never equals an absent
    // ownId, so such issues do not pass as the person's own.
    const accountId = assignee?.accountId ?? null
    return (
      (displayAll || accountId === ownId) &&
      (wanted.size === 0 || wanted.has(accountId)) &&
      words.every(word => searched.includes(word))
    )
  })
}

/** A section for each status that has issues. `listed` holds those of collapsed sections too. */
export function buildJiraRows(
  issues: ListedIssue[],
  statuses: JiraStatusRecord[],
  collapsed: Record<string, boolean> = {},
) {
  const sections = new Map(statuses.map(({ id }) => [id, [] as JiraIssueRecord[]]))
  // An issue whose status is not among the statuses is dropped here, from the rows and from
  // `listed` alike.
  for (const { issue } of issues) sections.get(issue.properties.status)?.push(issue)

  const rows: JiraListRow[] = []
  for (const record of statuses) {
    const members = sections.get(record.id)!
    if (members.length === 0) continue
    const section = { record, count: members.length, collapsed: Boolean(collapsed[record.id]) }
    rows.push({ key: record.id, height: heights.HEADER, section })
    if (section.collapsed) continue
    for (const issue of members) rows.push({ key: issue.id, height: heights.ITEM, issue })
    // The gap after a section belongs to its last issue, whose height goes from 32 to 40. A
    // collapsed section never gets here, so its header stays at 47.
    rows.at(-1)!.height += heights.AFTER_SECTION
  }
  // These follow the order of the sections, not that of the issues passed in.
  return { rows, listed: [...sections.values()].flat() }
}
