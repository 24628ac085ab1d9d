import { Node, type NodeConfig } from '@tiptap/core'
import type { Attrs, NodeType } from '@tiptap/pm/model'
import { ListItem as EngineListItem, type ListItemOptions } from '@tiptap/extension-list'
import { blockIdAttribute } from './blockId'
import { flagAttribute, present, textAttribute, type StoredElement, type StoredElementSpec } from './storedAttributes'

export const TASK_NODE = 'taskItemContent'

export interface PageListItemOptions extends ListItemOptions {
  /** Off in editors without tasks, where the task node does not exist. */
  withTasks: boolean
}

export function isList({ name }: NodeType): boolean {
  return name === 'bulletList' || name === 'orderedList'
}

/** One line, then any number of nested lists. */
export const ListItem = EngineListItem.extend<PageListItemOptions>({
  addOptions() {
    return { ...this.parent!(), withTasks: true }
  },
  content() {
    const line = '(paragraph (bulletList|orderedList)*)'
    return this.options.withTasks ? `${line}|(${TASK_NODE} (bulletList|orderedList)*)` : line
  },
} satisfies Partial<NodeConfig<PageListItemOptions>>)

/**
 * A task: the first line of a list item. Other parts of the application find tasks by the text of this element,
 * so `data-type`, `id` and `completed` open it in this order.
 */
export const TaskItemContent = Node.create({
  name: TASK_NODE,
  priority: 999,
  group: 'block',
  content: 'inline*',
  selectable: true,
  defining: true,

  addAttributes: () => ({
    id: { ...blockIdAttribute, rendered: false },
    completed: flagAttribute('completed'),
    start: textAttribute('start'),
    end: textAttribute('end'),
    rrule: textAttribute('rrule'),
  }),

  parseHTML: () => [
    {
      tag: `div[data-type="${TASK_NODE}"]`,
      context: 'listItem/',
      getAttrs: (element: StoredElement) => (element.previousSibling ? false : null),
    },
  ],

  renderHTML: ({ node }) => storedTask(node.attrs),
})

export function storedTask({ id, completed, start, rrule, end }: Attrs): StoredElementSpec {
  const fixed = { 'data-type': TASK_NODE, id: String(id ?? ''), completed: String(completed === true) }
  return ['div', Object.assign(fixed, present({ start, rrule, end })), 0]
}
