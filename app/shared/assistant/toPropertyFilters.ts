import { addDays } from 'date-fns'
import { toDayKey } from '../dates/days'
import { toDay } from './readProperties'

export interface PropertyFilter {
  key: string
  value: unknown
  /** "eq", "neq", "gte" or "lte"; any other lets nothing pass. */
  operation: unknown
}

/** The days that are asked for, "yyyy-MM-dd", as far as they have an end. */
export interface AskedDays {
  first?: string
  last?: string
}

export const plannedKeys = ['start_date', 'end_date']
export const dateKeys = [...plannedKeys, 'created_at', 'updated_at']

/** What the model asks for, given as a list or by key. Under the keys of dates, a number of days becomes that day. */
export function toPropertyFilters(given: unknown): PropertyFilter[] {
  return listFilters(given).map(filter => {
    const isWhole = /^[+-]?\d+$/.test(String(filter.value))
    if (!isWhole) return filter
    const number = Number(filter.value)
    return { ...filter, value: dateKeys.includes(filter.key) ? toDayKey(addDays(new Date(), number)) : number }
  })
}

/** Models also name just the first and the last day, and mean all between them. */
export function daysAsked(filters: PropertyFilter[]): AskedDays {
  const planned = filters.filter(({ key }) => plannedKeys.includes(key))
  const daysWith = (bound: string) =>
    planned.flatMap(({ operation, value }) => (operation === 'eq' || operation === bound ? (toDay(value) ?? []) : []))
  return { first: daysWith('gte').sort()[0], last: daysWith('lte').sort().at(-1) }
}

/** Then all that match are wanted, and tasks count. */
export function asksForDayOrStatus(filters: PropertyFilter[]): boolean {
  return filters.some(({ key }) => key === 'status' || plannedKeys.includes(key))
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
