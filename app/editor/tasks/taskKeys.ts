import type { Editor } from '@tiptap/core'
import type { Command } from '@tiptap/pm/state'
import type { TaskNodeAttributes } from '@/entities/task/TaskEntityService'
import { TASK_NODE } from '@/shared/pageHtml'
import { leaveMarks } from '../keyboard/leaveMarks'
import { liftLines } from '../lists/liftLines'
import { removeEmptyTask } from '../lists/removeEmptyTask'
import { changeTask } from './changeTask'
import { foundTaskBehind } from './dates/foundLine'
import { noteInheritedDate } from './dates/inheritedDates'
import type { TaskActions } from './createTaskActions'
import type { TaskTracking } from './taskTracking'

/** The depth of a task in a list that is not nested: page, list, item, task. */
const DEPTH_IN_TOP_LIST = 3

/** Whether the caret is in an empty task of a list that is not nested. */
export function isEmptyInTopList({ state }: Editor): boolean {
  const { empty, $from } = state.selection
  const { parent, depth } = $from
  return empty && parent.type.name === TASK_NODE && parent.content.size === 0 && depth === DEPTH_IN_TOP_LIST
}

/** Shortcuts for a caret in a task. Elsewhere they return false, and the next extension gets the key. */
export function createTaskKeys(
  editor: Editor,
  tracking: TaskTracking,
  actions: Pick<TaskActions, 'confirmSeries' | 'showDates'>,
): Record<string, () => boolean> {
  const inTask = (act: () => boolean) => () => editor.state.selection.$from.parent.type.name === TASK_NODE && act()

  function toggle(): boolean {
    const { $from } = editor.state.selection
    const { id, completed, rrule } = $from.parent.attrs as TaskNodeAttributes
    if (rrule && !completed) actions.confirmSeries(editor, id)
    else changeTask(editor, $from.before(), { completed: !completed })
    return true
  }

  function showDates(): boolean {
    const { $from } = editor.state.selection
    const line = editor.view.nodeDOM($from.before())
    if (!(line instanceof HTMLElement)) return false
    actions.showDates(
      editor,
      String($from.parent.attrs.id),
      line.querySelector<HTMLElement>('.has-date button') ?? line,
    )
    return true
  }

  /** In an empty task Enter ends the list. In a nested list it makes one more task. */
  function enter(): boolean {
    if (isEmptyInTopList(editor)) return liftLines(editor)
    leaveMarks(editor)
    splitTask(editor.state, editor.view.dispatch)
    tracking.created()
    return true
  }

  /**
   * At the start of a task Backspace turns it into plain text. It returns false so that the list, too, handles the key.
   */
  function backspace(): boolean {
    const { empty, $from } = editor.state.selection
    if (!empty || $from.parentOffset > 0) return false
    tracking.deleted()
    if (editor.commands.undoInputRule() || removeEmptyTask(editor, -1)) return true
    editor.commands.setParagraph()
    return false
  }

  return {
    'Mod-Shift-x': inTask(toggle),
    'Mod-d': inTask(showDates),
    Enter: inTask(enter),
    Backspace: inTask(backspace),
    Delete: inTask(() => removeEmptyTask(editor, 1)),
    'Shift-Tab': inTask(() => editor.state.selection.$from.depth === DEPTH_IN_TOP_LIST && liftLines(editor)),
  }
}

/**
 * Splits a task at the caret. The lower one is new: it gets the date of the other, but an id of its own, and is not done.
 * Where the lower one is a line that stood there, that keeps what it had, and what was written before it is new.
 */
const splitTask: Command = (state, dispatch) => {
  const { tr, selection } = state
  if (!selection.empty) tr.delete(selection.from, selection.to)
  const { $from } = tr.selection
  const { type, attrs, content } = $from.parent
  const isAboveText = $from.parentOffset === 0 && content.size > 0
  const found = isAboveText ? $from.parent : foundTaskBehind(state)
  const created = { ...attrs, id: null, completed: false }
  tr.split($from.pos, 2, [null, { type, attrs: found?.attrs ?? created }])
  if (!found) noteInheritedDate(tr, tr.selection.$from.before())
  else if (found.attrs.id === attrs.id) {
    tr.setNodeMarkup($from.before(), null, created)
    if (found.attrs.start === attrs.start) noteInheritedDate(tr, $from.before())
  }
  dispatch?.(tr.scrollIntoView())
  return true
}
