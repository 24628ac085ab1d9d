/*
 * Turns the issues of a Linear view into the flat rows that a list draws. Filtering by a query,
 * sorting and building are separate steps that hold no state and leave the given array as it is.
 * The builder keeps the order it is handed, so sorting has to come before it. A layout whose
 * grouping is not among the groupings gets plain issue rows without sections.
 */
import { groupBy, sortBy } from 'lodash-es'
import type { DeserializedIssue } from '@/entities/linear/DeserializedIssue'
import { remoteIdOf, type LinearViewDefinition } from '@/shared/linear'
import type { ListRow } from '../../list/useListSelection'

type Issue = DeserializedIssue
type Layout = Pick<LinearViewDefinition, 'groupBy' | 'sortBy' | 'sortDirection'>

export interface LinearListRow extends ListRow {
  issue?: Issue
  section?: {
    name: string
    /** Any issue of the group. What the group is made by is the same in all. */
    sample: Issue
    count: number
    collapsed: boolean
  }
}

const ISSUE_HEIGHT = 32
const SECTION_HEIGHT = 47
const stateTypes = ['started', 'unstarted', 'backlog', 'triage', 'completed', 'canceled']

/**
 * The rank is the place in the list above: started is 0 and canceled 5, while an issue without a
 * state gets 6 and so comes last.
 */
const typeRank = ({ state }: Issue) => (state ? stateTypes.indexOf(state.type) : stateTypes.length)
/** Urgent issues come first, and those without a priority last. */
const priorityRank = ({ priority }: Issue) => Number(remoteIdOf(priority?.id ?? '')) || 5

/** What issues are sorted by, ascending. Worked out once for each, not for each comparison. */
function sortKeyOf(issue: Issue, key: Layout['sortBy']): [number, number | string] {
  if (key === 'updated') return [Date.parse(issue.updatedAt), 0]
  if (key === 'created') return [Date.parse(issue.createdAt), 0]
  // Negated, so that descending brings the urgent ones up: -1 is more than the -5 of an issue
  // without a priority.
  if (key === 'priority') return [-priorityRank(issue), issue.identifier]
  if (key === 'status') return [-typeRank(issue), issue.state?.position ?? 0]
  // The length goes first so that numbers count as numbers: ENG-9 with 5 characters comes before
  // ENG-10 with 6, though as text ENG-10 is the smaller.
  return [issue.identifier.length, issue.identifier]
}

export function sortIssues(issues: Issue[], layout: Layout): Issue[] {
  const direction = layout.sortDirection === 'descending' ? -1 : 1
  // Identifiers are capitals, digits and a dash, which every language orders as their codes do.
  const tieBreak = (a: number | string, b: number | string) => (a < b ? -1 : Number(a > b))
  // The first map makes a new array, so the sort does not reorder the caller's. The direction
  // turns the tie-break round as well.
  return issues
    .map(issue => ({ issue, key: sortKeyOf(issue, layout.sortBy) }))
    .sort(({ key: a }, { key: b }) => direction * (a[0] - b[0] || tieBreak(a[1], b[1])))
    .map(({ issue }) => issue)
}

export function filterIssuesByQuery(issues: Issue[], query: string): Issue[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return issues
  return issues.filter(({ identifier, title, assignee, state, priority, project, labels }) =>
    [
      identifier,
      title,
      assignee?.name,
      assignee?.displayName,
      state?.name,
      priority?.label,
      project?.name,
      ...labels.map(({ name }) => name),
    ].some(text => text?.toLowerCase().includes(wanted)),
  )
}

interface Grouping {
  idOf(issue: Issue): string | undefined
  nameOf(issue: Issue): string
  order: ((issue: Issue) => unknown)[]
}

const groupings: Partial<Record<Layout['groupBy'], Grouping>> = {
  status: {
    idOf: ({ state }) => state?.id,
    nameOf: ({ state }) => state?.name ?? 'No Status',
    order: [typeRank, ({ state }) => -(state?.position ?? 0), ({ state }) => state?.id],
  },
  priority: {
    idOf: ({ priority }) => priority?.id,
    nameOf: ({ priority }) => priority?.label ?? 'No priority',
    order: [priorityRank],
  },
  project: {
    // A project of two teams is one group.
    idOf: ({ project }) => project && remoteIdOf(project.id),
    nameOf: ({ project }) => project?.name ?? 'No Project',
    order: [({ project }) => project?.name.toLowerCase()],
  },
}

/** Sorted issues under the rows of their groups. */
export function buildLinearRows(issues: Issue[], layout: Layout, collapsedGroups: readonly string[]): LinearListRow[] {
  const toRow = (issue: Issue): LinearListRow => ({ key: issue.id, height: ISSUE_HEIGHT, issue })
  const grouping = groupings[layout.groupBy]
  if (!grouping) return issues.map(toRow)

  // groupBy keeps the order of the issues within a group and makes no empty groups, so there is
  // always a first member to be the sample. Issues without an id to group by share the key "none".
  const groups = Object.entries(groupBy(issues, issue => grouping.idOf(issue) ?? 'none')).map(([key, members]) => ({
    key,
    members,
    sample: members[0]!,
  }))
  const order = grouping.order.map(
    rank =>
      ({ sample }: { sample: Issue }) =>
        rank(sample),
  )
  // Groups ascend by their own order, whatever the sort direction of the layout is. An undefined
  // value sorts last, which puts "No Project" at the end.
  return sortBy(groups, order).flatMap(({ key, members, sample }) => {
    // A collapsed group keeps its section row and its full count, and only its issue rows are left
    // out.
    const collapsed = collapsedGroups.includes(key)
    const section = { name: grouping.nameOf(sample), sample, count: members.length, collapsed }
    return [{ key, height: SECTION_HEIGHT, section }, ...(collapsed ? [] : members.map(toRow))]
  })
}
