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

const plannedKeys = ['start_date', 'end_date']
export const dateKeys = [...plannedKeys, 'created_at', 'updated_at']

/** What the model asks for, given as a list or by key. Under the keys of dates, a number of days becomes that day. */
export function toPropertyFilters(given: unknown): PropertyFilter[] {
  const filters = listFilters(given).map(filter => {
    const isWhole = /^[+-]?\d+$/.test(String(filter.value))
    if (!isWhole) return filter
    const number = Number(filter.value)
    return { ...filter, value: dateKeys.includes(filter.key) ? toDayKey(addDays(new Date(), number)) : number }
  })
  const planned = filters.filter(({ key }) => plannedKeys.includes(key))
  const hasFirst = planned.some(({ operation }) => operation === 'eq' || operation === 'gte')
  // What lasts several days stands on each of them, and is over after the last.
  const until = { key: hasFirst ? 'start_date' : 'end_date', operation: 'lte' }
  return filters.flatMap(filter => {
    if (!planned.includes(filter)) return filter
    if (filter.operation === 'lte') return { ...filter, ...until }
    const from = { ...filter, key: 'end_date' }
    return filter.operation === 'eq'
      ? [
          { ...from, operation: 'gte' },
          { ...filter, ...until },
        ]
      : from
  })
}

export function daysAsked(filters: PropertyFilter[]): AskedDays {
  const boundOf = (wanted: string) =>
    toDay(filters.find(({ key, operation }) => plannedKeys.includes(key) && operation === wanted)?.value)
  return { first: boundOf('gte'), last: boundOf('lte') }
}

/** Then all that match are wanted. */
export function asksForDayOrStatus(filters: PropertyFilter[]): boolean {
  return filters.some(({ key }) => key === 'status' || dateKeys.includes(key))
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
