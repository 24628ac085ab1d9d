import { useServices } from '@/services'
import type { Task } from '@/shared/records'
import { useDocumentStore } from '@/store'
import { keepTextFromUndo } from '@/ui/focus/undoInOwnField'

/**
 * Takes a task out of its page, or one day out of a repeating task. A key is quickly pressed, so there is an "Undo".
 */
export function useTaskRemoval(): (task: Task) => Promise<void> {
  const { entities, utils } = useServices()
  const documents = useDocumentStore()

  async function cancelDay(task: Task): Promise<() => Promise<void>> {
    await entities.task.delete(task.id)
    return () => entities.task.updateTask({ ...task, type: undefined })
  }

  async function removeFromPage(task: Task): Promise<(() => Promise<void>) | null> {
    const page = entities.task.getTaskPage(task)
    if (!page) return null
    const { id } = page
    await documents.textOf(id)
    void documents.flush(id)
    const contentOfPage = () => documents.byId(id)?.content
    const before = contentOfPage()
    await documents.removeTaskFromDocument({ id, taskId: task.id })
    const after = contentOfPage()

    return () => {
      void documents.flush(id)
      // If the page has changed since, the task comes back at its top.
      return contentOfPage() === after
        ? documents.update({ id, content: before, updateId: crypto.randomUUID() })
        : documents.addTaskToStart({ id, task })
    }
  }

  return async task => {
    keepTextFromUndo()
    const undo = await (task.recurrentId ? cancelDay(task) : removeFromPage(task))
    if (undo) utils.showMiscNotification('Task Deleted', { action: 'redirect', actionText: 'Undo', callback: undo })
  }
}
