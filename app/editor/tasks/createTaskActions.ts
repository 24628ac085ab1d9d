import type { Editor } from '@tiptap/core'
import { startOfTomorrow } from 'date-fns'
import { taskDateChoices } from '@/entities/task/taskDateChoices'
import type { TaskNodeAttributes } from '@/entities/task/TaskEntityService'
import { TabType } from '@/shared/constants'
import { windowPlaces } from '@/ui/namedScreens'
import { useDocumentStore } from '@/store'
import type { TrackingAction } from '@/tracking'
import type { EditorContext } from '../EditorContext'
import { changeTask } from './changeTask'
import { findTask } from './findTask'
import { taskOf } from './taskOf'

type TaskChange = Partial<TaskNodeAttributes> & { id: string }

/** Ticking a task of the page and setting its date. */
export function createTaskActions(context: EditorContext) {
  const { dropdown, entities, modalStack, pane, tracking, utils } = context.services
  const service = entities.task

  function toggle(editor: Editor, id: string): void {
    const task = findTask(editor, id)
    if (!task || !editor.isEditable) return
    const completed = !task.node.attrs.completed
    write(editor, { id, completed })
    if (completed) track('Complete')
  }

  /**
   * Asks before the key for "done" finishes a repeating task, because that would end all its future repetitions too.
   */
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

  /**
   * Changes the task in the text of the page and saves the page at once. The record of the task is read from that text,
   * and calendars and reminders depend on it.
   */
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
    if (!findTask(editor, id) || !editor.isEditable) return

    if (utils.isMobile) return void showDateSheet(editor, id)
    context.updateTabData({ taskData: { id, draft: true, timed: true } })
    anchor.classList.add('open')
    dropdown.show({
      component: windowPlaces.taskDatePicker,
      name: 'task-date-picker',
      parent: anchor,
      retainFocus: true,
      positionOptions: {
        placement: 'bottom-start',
        modifiers: [{ name: 'offset', options: { offset: [-6, 0] } }],
      },
      bind: { taskId: id, allowClear: true },
      on: {
        ...dateChoices(editor, id),
        write: (text: string, event: KeyboardEvent) => goOnWriting(editor, id, text, event),
      },
      onClose: () => {
        context.updateTabData({ taskData: {} })
        anchor.classList.remove('open')
        if (!editor.isDestroyed) editor.view.focus()
      },
    })
  }

  /** Who types words while the menu is open means the task: they clicked behind its text, for example. */
  function goOnWriting(editor: Editor, id: string, text: string, event: KeyboardEvent): void {
    event.preventDefault()
    event.stopPropagation()
    dropdown.hide('task-date-picker')
    if (editor.state.selection.$from.parent.attrs.id !== id) editor.commands.focusEnd(id)
    document.execCommand('insertText', false, text)
  }

  async function showDateSheet(editor: Editor, id: string): Promise<void> {
    if (context.documentId) void useDocumentStore().flush(context.documentId)
    await utils.mobile.closeKeyboard()
    const choices = dateChoices(editor, id, () => {})
    pane.show({
      component: windowPlaces.taskDatePicker,
      type: 'fullscreen',
      options: { buttonDestroy: true, fastSwipeClose: true },
      bind: { taskId: id },
      on: { ...choices, tomorrow: () => choices.select(startOfTomorrow()), close: () => pane.hide() },
    })
  }

  function dateChoices(editor: Editor, id: string, onChoice = track) {
    return taskDateChoices(service, {
      current: () => taskOf(findTask(editor, id)?.node),
      options: {
        origin: 'editor',
        tabType: tabType() ?? 'Unknown',
        write: task => write(editor, service.toNodeAttributes(task)),
      },
      track: onChoice,
    })
  }

  return { toggle, confirmSeries, showDates }
}
export type TaskActions = ReturnType<typeof createTaskActions>
