import { defineStore } from 'pinia'
import { markRaw } from 'vue'
import { useServices } from '@/services'
import { EXCEPTION_CANCELLED } from '@/shared/constants'
import { deserializeTask } from '@/shared/deserializeTask'
import type { StoredTask, Task } from '@/shared/records'
import { useDocumentStore } from '../document/useDocumentStore'
import { useLabelStore } from '../label/useLabelStore'
import { asList, type Change } from '../records/changes'
import { followTimeZone } from '../records/datedRecords'
import { lookup } from '../records/getters'
import { createTaskGetters } from './createTaskGetters'
import { StatusQueue } from './StatusQueue'
import { TaskTables } from './TaskTables'

export interface PageOfTasks {
  tasks: readonly string[]
  page: { id: string }
}

/**
 * The tasks of the open vault, as they are written in its pages. A repeating task is one record; its occurrences are
 * computed, except those that were completed or cancelled, which have records of their own.
 */
export const useTasksStore = defineStore('tasks', () => {
  const services = useServices()
  const tables = new TaskTables()
  const getters = createTaskGetters(tables)
  const byId = getters.byId.value
  const ticks = new StatusQueue((id, completed) => {
    if (byId(id)) void update({ id, completed })
  })

  /** The change is written into the task's page, or for an occurrence into the page of its day. */
  async function update(change: Change<Task>): Promise<void> {
    const documents = useDocumentStore()
    // An editor may hold words that were typed a moment ago. They come into the record first: the page will be written
    // from it.
    for (const pageId of tables.pages.get(change.id) ?? []) void documents.flush(pageId)
    const previous = byId(change.id)
    // When the task was deleted in its page, this has just removed its record. A change of some fields, such as a new
    // date, must not make a new one.
    if (!previous && change.text === undefined) return
    const isOccurrence = previous?.id === change.id && previous.recurrentId
    // The hash tells whether the task in the page differs from its record. It is dropped, so that the page is read
    // again even if an undo brings back the very text that it had before.
    mutations.update({ ...(isOccurrence && previous), ...change, hash: undefined })

    services.utils.refreshCalendarData()
    if (previous && change.completed !== undefined && change.completed !== previous.completed) {
      services.tracking.trackEvent('task', { action: change.completed ? 'completed' : 'uncompleted' })
    }
    await documents.rewriteOnEntityUpdate({ kind: 'tasks', ids: [change.id] })
  }

  async function deleteRecurringException(occurrenceId: string): Promise<void> {
    const occurrence = byId(occurrenceId)
    if (occurrence) await update({ ...occurrence, type: EXCEPTION_CANCELLED })
  }

  /** One occurrence is cancelled; the others of its task go on. */
  async function deleteTasks(ids: string | readonly string[]): Promise<void> {
    const occurrences = asList(ids).filter(id => id.includes('__'))
    const tasks = asList(ids).filter(id => !id.includes('__'))
    await Promise.all(occurrences.map(deleteRecurringException))

    const labels = tasks.map(id => ({ id, labels: tables.tasks.get(id)?.labels ?? [] }))
    useLabelStore().removeLabelsMapBatch({ toProcess: labels, type: 'tasks' })
    mutations.delete(tasks)
    services.utils.refreshCalendarData()
  }

  /** A change as another device reports it. */
  function socketUpdate(message: string): void {
    const { action, task } = JSON.parse(message) as { action: string; task: StoredTask }
    if (action === 'delete') mutations.delete(task.id)
    else mutations.update(deserializeTask(task))
  }

  /** Changes of the window's copy alone: no page is rewritten. */
  const mutations = markRaw({
    update: (task: Change<Task>) => void tables.tasks.merge(task),
    batchUpdate: (tasks: readonly Change<Task>[]) => {
      for (const task of tasks) tables.tasks.merge(task)
    },
    /** Deletes tasks. The records of their occurrences go with them. */
    delete: (ids: string | readonly string[]) => {
      const exceptions = asList(ids).flatMap(id => [...tables.exceptionsOf.ids(id)])
      tables.tasks.delete([...asList(ids), ...exceptions])
    },
    addToPageMap: ({ tasks, page }: PageOfTasks) => tables.addToPage(tasks, page.id),
    removeFromPageMap: ({ tasks, page }: PageOfTasks) => tables.removeFromPage(tasks, page.id),
  })

  return {
    ...getters,
    update,
    /** For a checkbox outside the editor: the tick is applied a moment after the last one. */
    queueStatus: ({ id, status }: { id: string; status: boolean }): void => ticks.add(id, status),
    /** Whether a checkbox shows a tick. It may still be waiting in `StatusQueue`. */
    isTicked: lookup((task: Pick<Task, 'id' | 'completed'>): boolean => ticks.waitingStatus(task.id) ?? task.completed),
    /** Applies the ticks that still wait. */
    flushStatus: (): void => ticks.flush(),
    followTimeZone: (former: string): void => followTimeZone(tables.tasks, former),
    socketUpdate,
    deleteRecurringException,
    delete: deleteTasks,
    clear: (): void => tables.clear(),
    mutations,
  }
})
