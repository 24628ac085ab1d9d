import { InputRule } from '@tiptap/core'
import { TASK_NODE, TaskItemContent as StoredTask } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'
import { keepTasksInLists } from './keepTasksInLists'
import { changeTask } from './changeTask'
import { createTaskActions } from './createTaskActions'
import { rememberFoundLine } from './dates/foundLine'
import { findTask, type FoundTask } from './findTask'
import { readPastedTasks } from './readPastedTasks'
import { skipFirstBlank } from './skipFirstBlank'
import { showTaskDates } from './showTaskDates'
import { createTaskKeys } from './taskKeys'
import { createTaskTracking } from './taskTracking'
import { createTaskViews } from './createTaskViews'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    taskItemContent: {
      /** Puts the caret at the start of a task. */
      focusStart: (taskId: string) => ReturnType
      /** Puts the caret behind the last letter of a task. */
      focusEnd: (taskId: string) => ReturnType
    }
  }
}

/** "[ ]" or "[]" at the start of a line makes a task, "[x]" one that is done. */
const typedBox = /^\s*\[([ x]?)\]$/

/** The node of a task, with its look, keys and commands. */
export function createTaskItemContent(context: EditorContext) {
  const tracking = createTaskTracking(context)
  const actions = createTaskActions(context)
  // A task can also be changed outside of its page, in My Day for example.
  context.whileShown.run(() =>
    context.services.events.on(`editor:${context.documentId}:update-task`, change => {
      const editor = context.editor()
      const task = editor && findTask(editor, change.id)
      if (task) changeTask(editor, task.pos, change)
    }),
  )

  return StoredTask.extend({
    // The browser leaves a break behind what is written over a whole link. At a line's end the engine expects it, but here
    // the date follows.
    parseHTML() {
      return [...(this.parent?.() ?? []), { tag: '.task-text > br', ignore: true, priority: 60 }]
    },

    addNodeView: () => createTaskViews(context, actions),

    addKeyboardShortcuts() {
      return createTaskKeys(this.editor, tracking, actions)
    },

    addInputRules: () => [
      new InputRule({
        find: typedBox,
        handler({ state: { tr, schema }, range, match }) {
          const { parent } = tr.doc.resolve(range.from)
          const kept = parent.type.name === TASK_NODE ? parent.attrs : {}
          tr.delete(range.from, range.to)
          tr.setBlockType(range.from, range.from, schema.nodes[TASK_NODE]!, { ...kept, completed: match[1] === 'x' })
          tracking.inserted()
        },
      }),
    ],

    addProseMirrorPlugins() {
      const { editor } = this
      const showDates = (id: string, button: HTMLElement): void => {
        // On the phone it would bring the keyboard up.
        if (!context.services.utils.isMobile) editor.commands.focusEnd(id)
        actions.showDates(editor, id, button)
      }
      return [
        skipFirstBlank(),
        readPastedTasks(editor.schema),
        keepTasksInLists(),
        rememberFoundLine(),
        showTaskDates(showDates),
      ]
    },

    addCommands() {
      const focus = (placeOf: (task: FoundTask) => number) => (taskId: string) => () => {
        const task = findTask(this.editor, taskId)
        if (task) context.utils?.focusEditor(placeOf(task))
        return task !== null
      }
      return {
        focusStart: focus(({ pos }) => pos),
        focusEnd: focus(({ node, pos }) => pos + node.content.size + 1),
      }
    },
  })
}
