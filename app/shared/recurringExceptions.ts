import type { Document, RecurringExceptions } from './records'

/**
 * The repeating tasks that were completed or cancelled on the day of a page. They also come from the head of a file,
 * where somebody may have written anything.
 */
export function readRecurringExceptions({ dailyDoc, properties }: Partial<Document>): RecurringExceptions {
  const stored: Partial<Record<keyof RecurringExceptions, unknown>> | null | undefined = properties?.recurringExceptions
  if (!dailyDoc || !stored) return nothing
  return { completed: readIds(stored.completed), deleted: readIds(stored.deleted) }
}

const nothing: RecurringExceptions = { completed: [], deleted: [] }

function readIds(value: unknown): string[] {
  return Array.isArray(value) ? value.filter(id => typeof id === 'string') : []
}
