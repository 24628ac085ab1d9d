import type { Node } from '@tiptap/pm/model'
import type { NodeView } from '@tiptap/pm/view'
import { TASK_NODE } from '@/shared/pageHtml'

/**
 * Draws a list item, with a class if it is a task. A decoration could add the class too, but the engine compares all
 * decorations at each key, which is slow in a list of 500 tasks.
 */
export function createListItemView({ node }: { node: Node }): NodeView {
  const dom = document.createElement('li')
  const mark = (item: Node) => void dom.classList.toggle('list-item--task', item.firstChild?.type.name === TASK_NODE)
  mark(node)
  return {
    dom,
    contentDOM: dom,
    update(next) {
      if (next.type !== node.type) return false
      mark(next)
      return true
    },
  }
}
