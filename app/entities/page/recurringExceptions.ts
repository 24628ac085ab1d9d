import type { AppServices } from '@/services'
import { EXCEPTION_CANCELLED } from '@/shared/constants'
import { createRecurringTaskInstance, parseDayKey } from '@/shared/dates'
import type { Document, RecurringExceptions, Task } from '@/shared/records'
import { readRecurringExceptions } from '@/shared/recurringExceptions'

/** Adds what happened to one occurrence of a repeating task. These exceptions are written on the page of their day. */
export function exceptionsWith(
  exceptions: RecurringExceptions,
  occurrence: Task,
  parentId: string,
): RecurringExceptions {
  const without = exceptionsWithout(exceptions, parentId)
  if (occurrence.type === EXCEPTION_CANCELLED) without.deleted.push(parentId)
  else if (occurrence.completed) without.completed.push(parentId)
  return without
}

export function exceptionsWithout({ completed, deleted }: RecurringExceptions, parentId: string): RecurringExceptions {
  const others = (ids: string[]) => ids.filter(id => id !== parentId)
  return { completed: others(completed), deleted: others(deleted) }
}

/** The occurrences that a day's page says were completed or cancelled: of one task, or of all. */
export function occurrencesFromExceptions(services: AppServices, page: Partial<Document>, taskId?: string): Task[] {
  const { completed, deleted } = readRecurringExceptions(page)
  if (completed.length + deleted.length === 0) return []
  const day = parseDayKey(page.dailyDoc!)

  const occurrencesOf = (parentIds: string[], state: Partial<Task>) =>
    parentIds.flatMap(parentId => {
      const parent = !taskId || parentId === taskId ? services.entities.task.byId(parentId) : null
      return parent ? [{ ...createRecurringTaskInstance(parent, day), ...state }] : []
    })
  return [...occurrencesOf(completed, { completed: true }), ...occurrencesOf(deleted, { type: EXCEPTION_CANCELLED })]
}
