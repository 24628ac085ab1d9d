import { get } from 'lodash-es'
import { isValidDate, toDayKey } from '@/shared/dates'

/** What stands at a path such as "user.login"; the empty text where that is neither a text nor a number. */
export function textAt(record: unknown, path: string): string {
  const value: unknown = get(record, path)
  return typeof value === 'string' || typeof value === 'number' ? String(value) : ''
}

export function listAt(record: unknown, path: string): unknown[] {
  const value: unknown = get(record, path)
  return Array.isArray(value) ? value : []
}

/** "yyyyMMdd" of a date or a date's text. */
export function toIndexDay(value: unknown): string | null {
  const date = typeof value === 'string' ? new Date(value) : value
  return isValidDate(date) ? toDayKey(date).replaceAll('-', '') : null
}

export function toLabels(names: unknown[]): string[] {
  return names.flatMap(name => (typeof name === 'string' && name ? [`#${name}`] : []))
}
