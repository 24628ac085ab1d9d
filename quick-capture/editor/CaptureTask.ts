import { InputRule, type NodeViewRenderer } from '@tiptap/core'
import { createElement } from '@/editor/createElement'
import { changeTask } from '@/editor/tasks/changeTask'
import { keepTasksInLists } from '@/editor/tasks/keepTasksInLists'
import { TaskCheckbox } from '@/editor/tasks/TaskCheckbox'
import { createTaskKeys, isEmptyInTopList } from '@/editor/tasks/taskKeys'
import { TASK_NODE, TaskItemContent } from '@/shared/pageHtml'

const inputRegex = /^\s*\[([ x(|]?)\]\s$/
/** The capture is counted as a whole, and its tasks have no dates. */
const nothing = () => {}

const createView: NodeViewRenderer = ({ node: first, editor, getPos }) => {
  let node = first
  const dom = createElement(
    '<div class="task-item-content"><span class="task-check" contenteditable="false"></span><div class="task-text"></div></div>',
  )
  const contentDOM = dom.querySelector<HTMLElement>('.task-text')!
  const checkbox = new TaskCheckbox(() => {
    changeTask(editor, getPos() ?? 0, { completed: !node.attrs.completed })
    editor.commands.focus()
  }, contentDOM)
  const show = () => {
    dom.id = String(node.attrs.id ?? '')
    checkbox.checked = node.attrs.completed === true
  }
  dom.firstElementChild!.append(checkbox.dom)
  show()

  return {
    dom,
    contentDOM,
    ignoreMutation: ({ type, target }) => type !== 'selection' && (target === dom || checkbox.dom.contains(target)),
    update(next) {
      if (next.type !== node.type) return false
      node = next
      show()
      return true
    },
  }
}

/** A task as pages store it, with their keys, but without dates. */
export const CaptureTask = TaskItemContent.extend({
  addNodeView: () => createView,
  addProseMirrorPlugins: () => [keepTasksInLists()],

  addKeyboardShortcuts() {
    const { editor } = this
    const keys = createTaskKeys(
      editor,
      { created: nothing, deleted: nothing, inserted: nothing },
      { confirmSeries: nothing, showDates: nothing },
    )
    /** An empty task becomes a plain line of its list, and that one ends the list. */
    const enter = () => (isEmptyInTopList(editor) ? editor.commands.setParagraph() : keys['Enter']!())
    return { ...keys, Enter: enter }
  },

  addInputRules: () => [
    new InputRule({
      find: inputRegex,
      handler({ state: { tr, schema }, range: { from, to }, match }) {
        tr.delete(from, to).setBlockType(from, from, schema.nodes[TASK_NODE]!, { completed: match[1] === 'x' })
      },
    }),
  ],
})
