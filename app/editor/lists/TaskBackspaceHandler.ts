import { Extension } from '@tiptap/core'
import { Selection, TextSelection } from '@tiptap/pm/state'
import { cellAround } from '@tiptap/pm/tables'
import { TASK_NODE } from '@/shared/pageHtml'
import { removeEmptyTask } from './removeEmptyTask'

/**
 * On the phone, Backspace at the start of a task joins it with the line above in one step. Elsewhere the first
 * Backspace turns it into plain text.
 */
export const TaskBackspaceHandler = Extension.create({
  name: 'taskBackspaceHandler',
  priority: 1_000_000_000,

  addKeyboardShortcuts() {
    return {
      Backspace: () => {
        const { doc, selection, tr } = this.editor.state
        const { $from, empty } = selection
        if (!empty || $from.parentOffset > 0 || $from.parent.type.name !== TASK_NODE) return false

        if (removeEmptyTask(this.editor, -1)) return true
        const before = Selection.findFrom(doc.resolve($from.before()), -1)
        // A line stays in its cell, and outside of a table.
        const isApart = before && cellAround(before.$from)?.pos !== cellAround($from)?.pos
        if (!(before instanceof TextSelection) || isApart) return false
        this.editor.view.dispatch(tr.delete(before.from, $from.pos).scrollIntoView())
        return true
      },
    }
  },
})
