import { onBeforeUnmount, watch } from 'vue'
import { useServices } from '@/services'
import type { Task } from '@/shared/records'
import { useTasksStore } from '@/store'
import type { ReviewEntry, ReviewType } from './reviewEntries'
import { usePageActions } from './usePageActions'
import { useTaskActions } from '@/pages/tasks/useTaskActions'
import { useTaskRemoval } from './useTaskRemoval'

interface ReviewList {
  type: ReviewType
  isActive: () => boolean
  focused: () => ReviewEntry | undefined
  move: (step: 1 | -1) => void
}

/** The keys of the list that is in use. */
export function useReviewShortcuts({ type, isActive, focused, move }: ReviewList): void {
  const { dropdown, shortcutsManager } = useServices()
  const aliases = shortcutsManager.availableShortcuts
  const pages = usePageActions(type)
  const tasks = useTaskActions({ agenda: type === 'agenda', reviewPanel: type === 'review', delay: true })
  const remove = useTaskRemoval()

  function act(onPage: ((page: never) => void) | null, onTask: ((task: never) => void) | null): () => void {
    return () => {
      const entry = focused()
      const action = entry?.type === 'page' ? onPage : onTask
      if (entry) action?.(entry.data as never)
    }
  }
  /** What is ticked stays in the list of what is overdue, and is neither moved nor deleted there by a key. */
  const isDone = (task: Task) => type === 'review' && useTasksStore().isTicked(task)

  /** One day of a repeating task cannot be moved, since it follows the rule of that task. */
  function reschedule(name: 'setToday' | 'setTomorrow' | 'setNextWeek'): () => void {
    return act(pages[name], (task: Task) => {
      if (!task.recurrentId && !isDone(task)) tasks[name](task)
    })
  }
  function removeOpen(task: Task): void {
    if (!isDone(task)) void remove(task)
  }

  const bindings: [string, () => void][] = [
    [aliases.REVIEW_PANEL_DOWN, () => move(1)],
    [aliases.REVIEW_PANEL_UP, () => move(-1)],
    [aliases.TASKS_TODAY, reschedule('setToday')],
    [aliases.TASKS_TOMORROW, reschedule('setTomorrow')],
    [aliases.TASKS_START_OF_NEXT_WEEK, reschedule('setNextWeek')],
    [aliases.TASKS_COMPLETE, act(null, tasks.toggle)],
    [aliases.TASKS_DELETE, act(null, removeOpen)],
    [aliases.TASKS_ACTIONS_DETAIL, act(pages.show, tasks.show)],
    [aliases.TASKS_ACTIONS_NAVIGATE, act(pages.show, tasks.show)],
    [aliases.PAGE_CLEAR_DATE, act(pages.clearDate, null)],
  ]

  function registerShortcuts(): void {
    shortcutsManager.enableNamespace('review-panel')
    for (const [alias, handler] of bindings) {
      shortcutsManager.registerShortcut(alias, () => {
        dropdown.hide('task-date-picker')
        handler()
      })
    }
  }
  function removeShortcuts(): void {
    shortcutsManager.disableNamespace('review-panel')
    shortcutsManager.removeShortcut(...bindings.map(([alias]) => alias))
  }

  watch(isActive, active => (active ? registerShortcuts() : removeShortcuts()))
  onBeforeUnmount(() => isActive() && removeShortcuts())
}
