import { combineTransactionSteps, getChangedRanges } from '@tiptap/core'
import { NodeRange } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { TASK_NODE } from '@/shared/pageHtml'

/**
 * A task can only be stored as the first line of a list item. If an edit leaves one without a list, this plugin puts a
 * list around it. Tasks that follow each other share one.
 */
export function keepTasksInLists(): Plugin {
  return new Plugin({
    key: new PluginKey('taskPlacement'),
    appendTransaction(transactions, before, { doc, tr }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      const positions = new Set<number>()
      for (const { newRange } of getChangedRanges(combineTransactionSteps(before.doc, [...transactions]))) {
        // If the list around a task was removed, the task itself did not change and lies just beside the changed range.
        const [from, to] = [Math.max(0, newRange.from - 1), Math.min(doc.content.size, newRange.to + 1)]
        doc.nodesBetween(from, to, (node, pos, parent) => {
          if (node.type.name === TASK_NODE && parent?.type.name !== 'listItem') positions.add(pos)
          return !node.isTextblock
        })
      }
      if (positions.size === 0) return null
      for (const position of [...positions].sort((a, b) => b - a)) putIntoList(tr, position, positions)
      return tr
    },
  })
}

function putIntoList(transaction: Transaction, start: number, positions: ReadonlySet<number>): void {
  const { bulletList, listItem } = transaction.doc.type.schema.nodes
  const $start = transaction.doc.resolve(start)
  const end = start + $start.nodeAfter!.nodeSize
  const range = new NodeRange($start, transaction.doc.resolve(end), $start.depth)
  transaction.wrap(range, [{ type: bulletList! }, { type: listItem! }])

  const sizeOfWrapping = 4
  if (positions.has(end)) transaction.join(end + sizeOfWrapping)
}
