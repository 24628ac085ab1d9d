import type { Node } from '@tiptap/pm/model'
import type { NodeView } from '@tiptap/pm/view'
import { TASK_NODE } from '@/shared/pageHtml'

/**
 * Marks the items that are tasks. Decorations would do the same, but the engine compares all of them with every key:
 * in a list of 500 tasks that can be felt.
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
