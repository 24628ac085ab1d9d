import type { Editor } from '@tiptap/core'
import { addDays } from 'date-fns'
import type { TaskNodeAttributes } from '@/entities/task/TaskEntityService'
import { formatStoredDate, parseStoredDate } from '@/shared/dates'
import { TabType } from '@/shared/constants'
import type { Task } from '@/shared/records'
import { contentOf } from '@/ui/namedScreens'
import { useDocumentStore } from '@/store'
import type { TrackingAction } from '@/tracking'
import type { EditorContext } from '../EditorContext'
import { changeTask } from './changeTask'
import { findTask } from './findTask'

type TaskChange = Partial<TaskNodeAttributes> & { id: string }
type Dates = Pick<Task, 'start' | 'end'>
interface Times {
  start: Date
  end: Date | null
}

/**
 * What a person does with the tasks of a page by mouse. Every change is written into the page and then told to the
 * service of tasks, so that calendars and reminders follow at once.
 */
export function createTaskActions(context: EditorContext) {
  const { dropdown, entities, modalStack, tracking } = context.services
  const service = entities.task

  function toggle(editor: Editor, id: string): void {
    const task = findTask(editor, id)
    if (!task || !editor.isEditable) return
    const completed = !task.node.attrs.completed
    write(editor, { id, completed })
    void service.updateTask({ id, completed })
    if (completed) track('Complete')
  }

  /** One tick would end all repetitions, also those to come. */
  function confirmSeries(editor: Editor, id: string): void {
    void modalStack.show({
      component: () => import('./FinishSeriesModal.vue'),
      on: {
        accept: () => {
          const task = findTask(editor, id)
          if (task) changeTask(editor, task.pos, { completed: true })
        },
        closed: () => editor.view.focus(),
      },
    })
  }

  /** The record of a task that was typed a moment ago exists only when the page has been read again. */
  function write(editor: Editor, change: TaskChange): void {
    const task = findTask(editor, change.id)
    if (task) changeTask(editor, task.pos, change)
    if (context.documentId) void useDocumentStore().flush(context.documentId)
  }

  function track(action: TrackingAction): void {
    const tab = tabType()
    const sourceMeta = tab && (tab === TabType.MY_DAY ? 'My Day' : 'Page')
    tracking.trackEventV2('Task', { action, source: 'Editor', sourceMeta })
  }

  function tabType(): TabType | null {
    return (context.tabId && entities.tab.byId(context.tabId)?.type) || null
  }

  function showDates(editor: Editor, id: string, anchor: HTMLElement): void {
    const component = contentOf('taskDatePicker')
    const task = findTask(editor, id)
    if (!component || !task || !editor.isEditable) return

    context.updateTabData({ taskData: { id, draft: true, timed: true } })
    anchor.classList.add('open')
    dropdown.show({
      component,
      name: 'task-date-picker',
      parent: anchor,
      retainFocus: true,
      positionOptions: {
        placement: 'bottom-start',
        modifiers: [{ name: 'offset', options: { offset: [-6, 0] } }],
      },
      bind: { taskId: id, allowClear: true },
      on: dateChoices(editor, readTask(task.node.attrs as TaskNodeAttributes)),
      onClose: () => {
        context.updateTabData({ taskData: {} })
        anchor.classList.remove('open')
        editor.view.focus()
      },
    })
  }

  /** What can be chosen in the dropdown. All of it begins with the task as it is now. */
  function dateChoices(editor: Editor, task: Task) {
    const { id } = task
    const origin = { origin: 'editor', tabType: tabType() ?? 'Unknown' }
    const choose = ({ start, end }: Dates, tell: () => Promise<void>, action: TrackingAction) => {
      write(editor, { id, start: formatStoredDate(start), end: formatStoredDate(end) })
      void tell()
      track(action)
    }
    const now = new Date()

    return {
      today: () => choose(service.setToDate(task, now), () => service.setToday(task, origin), 'Set Today'),
      tomorrow: () =>
        choose(service.setToDate(task, addDays(now, 1)), () => service.setTomorrow(task, origin), 'Set Tomorrow'),
      'next-week': () =>
        choose(service.setDateToNextWeek(task), () => service.setNextWeek(task, origin), 'Set Next Week'),
      select: (day: Date) => choose(service.setToDate(task, day), () => service.setDate(task, day, origin), 'Set Date'),
      'pick-time': (times: Times) =>
        choose(service.createDateTimeObject(task, times), () => service.setTime(task, times, origin), 'Set Time'),
      'clear-time': () => choose(service.clearDateTime(task), () => service.clearTime(task, origin), 'Clear Time'),
      recurrence: (rrule: string | null) => {
        write(editor, { id, rrule })
        void service.setRecurrence(task, rrule)
        if (rrule) track('Set Recurrence')
      },
      clear: () => {
        track('Clear Date')
        write(editor, { id, start: null, end: null, rrule: null })
        void service.clearDate(task, origin)
      },
    }
  }

  return { toggle, confirmSeries, showDates, canShowDates: contentOf('taskDatePicker') !== undefined }
}
export type TaskActions = ReturnType<typeof createTaskActions>

/** The record holds its text; nothing here changes that. */
function readTask({ id, completed, start, end, rrule }: TaskNodeAttributes): Task {
  return { id, completed, rrule, text: '', start: parseStoredDate(start), end: parseStoredDate(end) }
}
