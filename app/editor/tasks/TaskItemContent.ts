import { InputRule, type Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { TaskNodeAttributes } from '@/entities/task/TaskEntityService'
import { TASK_NODE, TaskItemContent as StoredTask } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'
import { keepTasksInLists } from './keepTasksInLists'
import { changeTask } from './changeTask'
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

/** "[ ]" at the start of a line; "x" for a task that is done. */
const typedBox = /^\s*\[([ x]?)\]$/

/** The tasks of a page. */
export function createTaskItemContent(context: EditorContext) {
  const tracking = createTaskTracking(context)
  context.pageEvents.on<Partial<TaskNodeAttributes> & { id: string }>('update-task', change => {
    const editor = context.editor()
    const task = editor && findTask(editor, change.id)
    if (task) changeTask(editor, task.pos, change)
  })

  return StoredTask.extend({
    addNodeView: () => createTaskViews(context),

    addKeyboardShortcuts() {
      return createTaskKeys(this.editor, tracking)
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

    addProseMirrorPlugins: () => [keepTasksInLists()],

    addCommands() {
      const focus = (placeOf: (task: { node: Node; pos: number }) => number) => (taskId: string) => () => {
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

function findTask({ state }: Editor, id: string): { node: Node; pos: number } | null {
  let found: { node: Node; pos: number } | null = null
  state.doc.descendants((node, pos) => {
    if (!found && node.type.name === TASK_NODE && node.attrs.id === id) found = { node, pos }
    return !found && !node.isTextblock
  })
  return found
}
