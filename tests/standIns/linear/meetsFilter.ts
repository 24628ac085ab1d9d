type Filter = Record<string, unknown>
type Test = (value: unknown, operand: never) => boolean

const comparators: Record<string, Test> = {
  eq: (value, operand: unknown) => value === operand,
  in: (value, list: unknown[]) => list.includes(value),
  nin: (value, list: unknown[]) => !list.includes(value),
  gte: (value, time: string) => Date.parse(value as string) >= Date.parse(time),
}

/** Linear's filters. As in a database, what is missing meets no comparison but "null". */
export function meetsFilter(value: unknown, filter: Filter = {}): boolean {
  return Object.entries(filter).every(([key, operand]) => {
    if (key === 'and') return (operand as Filter[]).every(part => meetsFilter(value, part))
    if (key === 'or') return (operand as Filter[]).some(part => meetsFilter(value, part))
    if (key === 'null') return (value === null || value === undefined) === operand
    if (value === null || value === undefined) return false
    if (Array.isArray(value)) return meetsAsList(value, key, operand as Filter)
    return comparators[key]?.(value, operand as never) ?? meetsFilter((value as Filter)[key], operand as Filter)
  })
}

/** An empty list has no "every", and a bare field means "some". */
function meetsAsList(list: unknown[], key: string, filter: Filter): boolean {
  if (key === 'length') return meetsFilter(list.length, filter)
  if (key === 'every') return list.length > 0 && list.every(item => meetsFilter(item, filter))
  return list.some(item => meetsFilter(item, key === 'some' ? filter : { [key]: filter }))
}
