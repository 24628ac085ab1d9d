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
  return listFilters(given).map(filter => {
    const isWhole = /^[+-]?\d+$/.test(String(filter.value))
    if (!isWhole) return filter
    const number = Number(filter.value)
    return { ...filter, value: dateKeys.includes(filter.key) ? toDayKey(addDays(new Date(), number)) : number }
  })
}

/** What lasts several days stands on each of them, and is over after the last. */
export function byFirstAndLastDay(filters: PropertyFilter[]): PropertyFilter[] {
  const isPlanned = ({ key }: PropertyFilter) => plannedKeys.includes(key)
  const bounds = filters.flatMap(filter =>
    isPlanned(filter) && filter.operation === 'eq'
      ? ['gte', 'lte'].map(operation => ({ ...filter, operation }))
      : filter,
  )
  const hasFirst = bounds.some(filter => isPlanned(filter) && filter.operation === 'gte')
  return bounds.map(filter =>
    isPlanned(filter) ? { ...filter, key: hasFirst && filter.operation === 'lte' ? 'start_date' : 'end_date' } : filter,
  )
}

export function daysAsked(given: unknown): AskedDays {
  const filters = byFirstAndLastDay(toPropertyFilters(given)).filter(({ key }) => plannedKeys.includes(key))
  const boundOf = (wanted: string) => toDay(filters.find(({ operation }) => operation === wanted)?.value)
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
