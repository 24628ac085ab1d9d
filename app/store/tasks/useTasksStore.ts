import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { Task, TaskCalendarItem } from '@/shared/records'
import type { CalendarRange } from '@/shared/dates/ranges'
import type { Change } from '../records/changes'
import { lookup } from '../records/getters'

export interface PageOfTasks {
  tasks: string[]
  page: { id: string }
}

/** The tasks of the active vault, mirrored from its pages. */
export const useTasksStore = defineStore('tasks', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The tasks are not there yet')
  }

  /** A task, or one occurrence of a repeating task. */
  const byId = (id: string): Task | null => pending(id)
  const byRecurrentId = (occurrenceId: string): Task | null => pending(occurrenceId)
  const recurringExceptionsById = (parentId: string): Task[] => pending(parentId)
  const recurringParentByRecurringId = (occurrenceId: string): Task | null => pending(occurrenceId)
  const byDocumentId = (pageId: string): Task[] => pending(pageId)
  const recurringAfterDate = (parentId: string, day: Date | number): Task | null => pending(parentId, day)
  const recurringBeforeDate = (parentId: string, day: Date | number): Task | null => pending(parentId, day)
  const recurringInstancesOverdue = (day: Date | number): Task[] => pending(day)
  const recurringInstancesRange = (range: CalendarRange): Task[] => pending(range)
  const calendarTaskList = (range: CalendarRange): TaskCalendarItem[] => pending(range)
  const review = (day: Date | number): Task[] => pending(day)
  const agenda = (day: Date | number): Task[] => pending(day)

  const clear = (): void => pending()
  const queueStatus = (change: { id: string; status: boolean }): void => pending(change)
  const socketUpdate = (message: string): void => pending(message)
  const update = (task: Change<Task>): Promise<void> => pending(task)
  const deleteRecurringException = (occurrenceId: string): Promise<void> => pending(occurrenceId)
  const deleteTasks = (ids: string | string[]): Promise<void> => pending(ids)

  /** Changes of the window's copy alone: no page is rewritten. */
  const mutations = {
    update: (task: Change<Task>): void => pending(task),
    batchUpdate: (tasks: Change<Task>[]): void => pending(tasks),
    delete: (ids: string | string[]): void => pending(ids),
    addToPageMap: (change: PageOfTasks): void => pending(change),
    removeFromPageMap: (change: PageOfTasks): void => pending(change),
  }

  return {
    byId: lookup(byId),
    /** By task id: the ids of the pages that hold it, the latest last. */
    pageMap: computed((): ReadonlyMap<string, readonly string[]> => pending()),
    length: computed((): number => pending()),
    recurringExceptions: computed((): readonly Task[] => pending()),
    byRecurrentId: lookup(byRecurrentId),
    recurringExceptionsById: lookup(recurringExceptionsById),
    recurringParents: computed((): readonly Task[] => pending()),
    recurringParentByRecurringId: lookup(recurringParentByRecurringId),
    byDocumentId: lookup(byDocumentId),
    list: computed((): readonly Task[] => pending()),
    listWithoutRecurringParents: computed((): readonly Task[] => pending()),
    recurringAfterDate: lookup(recurringAfterDate),
    recurringBeforeDate: lookup(recurringBeforeDate),
    recurringInstancesOverdue: lookup(recurringInstancesOverdue),
    recurringInstancesRange: lookup(recurringInstancesRange),
    calendarTaskList: lookup(calendarTaskList),
    review: lookup(review),
    agenda: lookup(agenda),

    clear,
    queueStatus,
    socketUpdate,
    update,
    deleteRecurringException,
    delete: deleteTasks,
    mutations,
  }
})
