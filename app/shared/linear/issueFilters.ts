import type { LinearViewFilter } from './views'

type Condition = (field: unknown, value: unknown) => boolean

const conditions: Record<string, Condition> = {
  includes: (field, value) => isEmpty(value) || holdsEach(field, value) || contains(value, field),
  in: (field, value) => isEmpty(value) || holdsAny(field, value) || contains(value, field),
  eq: (field, value) => field === value,
  neq: isNone,
  nin: isNone,
}

/** The records that meet one condition. An operation that is not known is met by none. */
export function filterLinearIssues<Issue extends object>(issues: Issue[], filter: LinearViewFilter): Issue[] {
  const { property, operation, value } = filter
  const condition = Object.hasOwn(conditions, operation) ? conditions[operation]! : () => false
  return issues.filter(issue => condition((issue as Record<string, unknown>)[property], value))
}

/** The records that a view shows, as far as its conditions tell. As at Linear, none shows an archived one. */
export function filterIssuesByView<Issue extends object>(
  issues: Issue[],
  { filters }: { filters?: LinearViewFilter[] },
): Issue[] {
  const chosen = (filters ?? []).filter(({ property }) => property !== 'none')
  return chosen.reduce<Issue[]>(
    filterLinearIssues,
    issues.filter(issue => !('archivedAt' in issue && issue.archivedAt)),
  )
}

function isNone(field: unknown, value: unknown): boolean {
  if (!Array.isArray(value)) return field !== value
  return Array.isArray(field) ? !holdsAny(field, value) : !value.includes(field)
}

function isEmpty(value: unknown): boolean {
  return value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0)
}

function contains(list: unknown, item: unknown): boolean {
  return Array.isArray(list) && list.includes(item)
}

function holdsEach(field: unknown, value: unknown): boolean {
  return Array.isArray(field) && Array.isArray(value) && value.every(item => field.includes(item))
}

function holdsAny(field: unknown, value: unknown): boolean {
  return Array.isArray(field) && Array.isArray(value) && value.some(item => field.includes(item))
}
