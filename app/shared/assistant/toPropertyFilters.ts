import { addDays } from 'date-fns'
import { toDayKey } from '../dates/days'

export interface PropertyFilter {
  key: string
  value: unknown
  /** "eq", "neq", "gte" or "lte"; any other lets nothing pass. */
  operation: unknown
}

export const dateKeys = ['start_date', 'end_date', 'created_at', 'updated_at']

/** What the model asks for, given as a list or by key. Under the keys of dates, a number of days becomes that day. */
export function toPropertyFilters(given: unknown): PropertyFilter[] {
  return listFilters(given).map(filter => {
    const isWhole = /^[+-]?\d+$/.test(String(filter.value))
    if (!isWhole) return filter
    const number = Number(filter.value)
    return { ...filter, value: dateKeys.includes(filter.key) ? toDayKey(addDays(new Date(), number)) : number }
  })
}

export function listFilters(given: unknown): PropertyFilter[] {
  if (typeof given !== 'object' || given === null) return []
  return Object.entries(given as Record<string, unknown>).flatMap(([name, condition]) => {
    if (condition === null) return []
    const {
      key = name,
      value,
      operation = 'eq',
    }: Partial<PropertyFilter> = typeof condition === 'object' ? condition : { value: condition }
    return { key, value, operation }
  })
}

export function asksForMyself(filters: PropertyFilter[]): boolean {
  return filters.some(({ key, value }) => (key === 'assignee' || key === 'creator') && value === 'you')
}
