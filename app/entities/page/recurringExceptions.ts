import type { AppServices } from '@/services'
import { EXCEPTION_CANCELLED } from '@/shared/constants'
import { createRecurringTaskInstance, parseDayKey } from '@/shared/dates'
import type { Document, RecurringExceptions, Task } from '@/shared/records'

type Exceptions = Partial<RecurringExceptions>

/** What happened to single occurrences of repeating tasks is written on the page of their day. */
export function exceptionsWith(exceptions: Exceptions, occurrence: Task, parentId: string): RecurringExceptions {
  const without = exceptionsWithout(exceptions, parentId)
  if (occurrence.type === EXCEPTION_CANCELLED) without.deleted.push(parentId)
  else if (occurrence.completed) without.completed.push(parentId)
  return without
}

export function exceptionsWithout({ completed, deleted }: Exceptions, parentId: string): RecurringExceptions {
  const others = (ids: string[] = []) => ids.filter(id => id !== parentId)
  return { completed: others(completed), deleted: others(deleted) }
}

/** The occurrences that a day's page says were completed or cancelled. */
export function occurrencesFromExceptions(services: AppServices, page: Partial<Document>): Task[] {
  const exceptions = page.properties?.recurringExceptions
  if (!exceptions || !page.dailyDoc) return []
  const day = parseDayKey(page.dailyDoc)

  const occurrencesOf = (parentIds: string[] = [], state: Partial<Task>) =>
    parentIds.flatMap(parentId => {
      const parent = services.entities.task.byId(parentId)
      return parent ? [{ ...createRecurringTaskInstance(parent, day), ...state }] : []
    })
  return [
    ...occurrencesOf(exceptions.completed, { completed: true }),
    ...occurrencesOf(exceptions.deleted, { type: EXCEPTION_CANCELLED }),
  ]
}
