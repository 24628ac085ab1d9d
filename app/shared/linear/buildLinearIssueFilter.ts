import { remoteIdOf } from './ids'
import type { LinearFilter } from './messages'
import type { LinearIntegrationRecord } from './records'
import type { LinearViewDefinition, LinearViewFilter } from './views'

type Values = (string | null)[]

/** Linear's word for a comparison with a list, by our operations. */
const comparators = new Map([
  ['in', 'in'],
  ['eq', 'in'],
  ['includes', 'in'],
  ['nin', 'nin'],
  ['neq', 'nin'],
])

/** What Linear is asked for a view. Of two conditions on the state only the later is sent; both hold for what is shown. */
export function buildLinearIssueFilter(
  { data }: Pick<LinearIntegrationRecord, 'data'>,
  { teamId, filters }: Pick<LinearViewDefinition, 'teamId' | 'filters'>,
): LinearFilter {
  const team = { id: teamId ? { eq: remoteIdOf(teamId) } : { in: (data.teams ?? []).map(remoteIdOf) } }
  return Object.assign({}, ...filters.map(translate), { team }) as LinearFilter
}

function translate({ property, operation, value }: LinearViewFilter): LinearFilter {
  const comparator = comparators.get(operation)
  if (!comparator || !value?.length) return {}
  const values = [...new Set([value].flat().map(id => id && remoteIdOf(id)))]
  const ids = values.filter(id => id !== null)

  switch (property) {
    case 'state':
      return { state: { id: { [comparator]: ids } } }
    case 'stateType':
      return { state: { type: { [comparator]: ids.includes('canceled') ? [...ids, 'duplicate'] : ids } } }
    case 'priority':
      return { priority: { [comparator]: values.map(Number) } }
    case 'labels':
      return compareLabels(operation === 'includes' ? operation : comparator, ids)
    case 'assignee':
    case 'project':
    case 'cycle':
      return { [property]: comparator === 'in' ? isAnyOf(values, ids) : isNoneOf(values, ids) }
    default:
      return {}
  }
}

function isAnyOf(values: Values, ids: string[]): LinearFilter {
  if (ids.length === 0) return { null: true }
  return values.includes(null) ? { or: [{ id: { in: ids } }, { null: true }] } : { id: { in: ids } }
}

/** Linear takes no null in a list, and a comparison of ids holds for no issue that has no value. */
function isNoneOf(values: Values, ids: string[]): LinearFilter {
  if (ids.length === 0) return { null: false }
  return values.includes(null) ? { id: { nin: ids }, null: false } : { or: [{ id: { nin: ids } }, { null: true }] }
}

/** A bare comparison asks whether some label meets it. */
function compareLabels(comparator: string, ids: string[]): LinearFilter {
  if (comparator === 'includes') return { and: ids.map(id => ({ labels: { some: { id: { eq: id } } } })) }
  if (comparator === 'in') return { labels: { id: { in: ids } } }
  return { labels: { or: [{ every: { id: { nin: ids } } }, { length: { eq: 0 } }] } }
}
