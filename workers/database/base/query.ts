import type { DatabaseQuery, QueryOperator } from '@/shared/records'

type Predicate = (record: object) => boolean

const operators: Record<QueryOperator, (field: unknown, value: unknown) => boolean> = {
  eq: (field, value) => (Array.isArray(value) ? value.includes(field) : field === value),
  neq: (field, value) => (Array.isArray(value) ? !value.includes(field) : field !== value),
  lt: (field, value) => (field as number) < (value as number),
  gt: (field, value) => (field as number) > (value as number),
}

/**
 * Whether a record meets every condition. Only the first condition of each field counts, and unknown ones are ignored.
 */
export function processQuery(query: DatabaseQuery): Predicate {
  const conditions = Object.entries(query).flatMap(([field, condition]) => {
    const [operator, value] = Object.entries(condition)[0] ?? ['', undefined]
    if (!isOperator(operator)) return []
    return [(record: object) => operators[operator]((record as Record<string, unknown>)[field], value)]
  })
  return record => conditions.every(condition => condition(record))
}

/** Refuses a query without conditions, which would empty the table. */
export function processDeletionQuery(query: DatabaseQuery): Predicate {
  const conditions = Object.values(query)
  const isNarrow = conditions.length > 0 && conditions.every(condition => isOperator(Object.keys(condition)[0] ?? ''))
  if (!isNarrow) throw new Error('A deletion needs a query with known conditions')
  return processQuery(query)
}

function isOperator(name: string): name is QueryOperator {
  return Object.hasOwn(operators, name)
}
