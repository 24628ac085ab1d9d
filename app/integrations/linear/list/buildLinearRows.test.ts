/*
 * Checks the order of Linear issues and their division into groups, using issues with only the
 * fields that these cases need.
 */
import { expect, test } from 'vitest'
import type { DeserializedIssue } from '@/entities/linear/DeserializedIssue'
import { buildLinearRows, sortIssues } from './buildLinearRows'

/**
 * Without a project the field stays undefined, which puts the issue in the group none.
 */
const issue = (identifier: string, priority: number, type: string, position: number, project?: string) =>
  ({
    id: identifier,
    identifier,
    priority: { id: `p/${priority}` },
    state: { id: `${type} ${position}`, type, position },
    project: project && { id: project, name: project },
  }) as DeserializedIssue
const issues = [
  issue('A-10', 1, 'started', 1),
  issue('A-9', 0, 'completed', 0, 'Zeta'),
  issue('A-100', 4, 'started', 2, 'alpha'),
  issue('A-11', 1, 'triage', 0),
]

test.each([
  { sortBy: 'key', order: ['A-9', 'A-10', 'A-11', 'A-100'] },
  { sortBy: 'priority', order: ['A-9', 'A-100', 'A-10', 'A-11'] },
  { sortBy: 'status', order: ['A-9', 'A-11', 'A-10', 'A-100'] },
] as const)('by $sortBy, with its ties, and the other way round', ({ sortBy, order }) => {
  const sort = (sortDirection: 'ascending' | 'descending') =>
    sortIssues(issues, { sortBy, sortDirection, groupBy: 'none' }).map(({ id }) => id)
  // Descending has to be the exact mirror, ties included: A-10 and A-11 share priority 1 and must
  // change places as well.
  expect([sort('ascending'), sort('descending')]).toEqual([order, order.toReversed()])
})

test.each([
  {
    groupBy: 'status',
    collapsed: 'started 1',
    keys: ['started 2', 'A-100', 'started 1', 'triage 0', 'A-11', 'completed 0', 'A-9'],
  },
  { groupBy: 'priority', collapsed: 'p/1', keys: ['p/1', 'p/4', 'A-100', 'p/0', 'A-9'] },
  { groupBy: 'project', collapsed: 'none', keys: ['alpha', 'A-100', 'Zeta', 'A-9', 'none'] },
] as const)('in groups by $groupBy', ({ groupBy, collapsed, keys }) => {
  // A collapsed group keeps its header and loses its issues: with p/1 collapsed, A-10 and A-11 are
  // missing. Project names sort without regard to case, alpha before Zeta, and the group without a
  // project comes last.
  expect(buildLinearRows(issues, { groupBy, sortBy: 'key' }, [collapsed]).map(({ key }) => key)).toEqual(keys)
})
