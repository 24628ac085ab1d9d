import type { AppServices } from '@/services'
import { withoutPlace } from '@/shared/integrations'
import { removeEventElement, removeTaskElement } from '@/shared/pageHtml/removeElements'
import type { ParsedTask, Task } from '@/shared/records'
import { extractDate, isAllDay } from '@/shared/dates/dateObjects'
import type { PageLoading } from './loadPages'
import type { PageTables } from './pageTables'
import type { PageSaving } from './savePages'

export interface TaskForPage {
  id: string
  completed: boolean
  text: string
  start?: Task['start']
  end?: Task['end']
  rrule?: string | null
}

/**
 * Changes of a page's content that do not come from its editor, such as a tick in the agenda. Each first takes in what
 * was typed until now.
 */
export function createPageRewriting(
  services: AppServices,
  tables: PageTables,
  { textOf }: Pick<PageLoading, 'textOf'>,
  saving: PageSaving,
) {
  const { pages, maps, tasks } = tables

  async function rewrite(pageId: string, change: (content: string) => string): Promise<void> {
    if (pages.get(pageId)?.content === undefined) await textOf(pageId)
    void saving.flush(pageId)
    const former = pages.get(pageId)?.content
    if (former === undefined) return
    const content = change(former)
    if (content !== former) await saving.update({ id: pageId, content, updateId: crypto.randomUUID() })
  }

  async function addTaskToStart({ id, task }: { id: string; task: TaskForPage }): Promise<void> {
    const service = services.entities.task
    await rewrite(id, content => {
      if (maps.get(id)?.tasks?.includes(task.id)) return content
      return service.addTaskToContent(content, service.createFromProperties(task))
    })
  }

  async function removeTaskFromDocument({ id, taskId }: { id: string; taskId: string }): Promise<void> {
    await rewrite(id, content => removeTaskElement(content, taskId))
    if (!pages.get(id)?.dailyDoc) tasks.remove([taskId], id)
  }

  async function removeEventFromDocuments({ id: eventId }: { id: string }): Promise<void> {
    for (const { id } of tables.mentioning.rows(withoutPlace(eventId))) {
      await rewrite(id, content => removeEventElement(content, eventId))
    }
  }

  /**
   * Writes changed tasks into their pages. A page that was rewritten is read for tasks again, which leads back here. So
   * only tasks that differ from what the page says are written.
   */
  async function rewriteOnEntityUpdate({ ids }: { kind: 'tasks'; ids: readonly string[] }): Promise<void> {
    const tasks = services.entities.task
    for (const id of ids) {
      const task = tasks.byId(id)
      if (!task) continue
      if (task.recurrentId) {
        await services.entities.page.updateRecurringException(task)
        continue
      }
      for (const pageId of tasks.getPageMap().get(id) ?? []) {
        const page = pages.get(pageId)
        const written = maps.get(pageId)?.fullTasks?.[id]
        if (page && written && !isSameTask(written, task)) await services.entities.page.writeTaskToPage(page, task)
      }
    }
  }

  return { rewrite, addTaskToStart, removeTaskFromDocument, removeEventFromDocuments, rewriteOnEntityUpdate }
}

function isSameTask(written: ParsedTask, task: Task): boolean {
  return (
    written.completed === task.completed &&
    written.text === task.text &&
    (written.rrule || null) === (task.rrule || null) &&
    isSameMoment(written.start, task.start) &&
    isSameMoment(written.end, task.end)
  )
}

function isSameMoment(a: Task['start'], b: Task['start']): boolean {
  return isAllDay(a) === isAllDay(b) && extractDate(a)?.getTime() === extractDate(b)?.getTime()
}
