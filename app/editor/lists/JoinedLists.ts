import { combineTransactionSteps, Extension, getChangedRanges } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'

const lists = ['bulletList', 'orderedList']

/**
 * Lists that come to touch while a person writes become one. The room between two of them looks like an empty line, but
 * is none that anybody could take away.
 */
export const JoinedLists = Extension.create({
  name: 'joinedLists',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('joinedLists'), appendTransaction: joinLists })],
})

function joinLists(transactions: readonly Transaction[], before: EditorState, { tr }: EditorState): Transaction | null {
  if (!transactions.some(({ docChanged }) => docChanged) || !transactions.every(isWriting)) return null
  const edges = new Set<number>()
  for (const { newRange } of getChangedRanges(combineTransactionSteps(before.doc, [...transactions]))) {
    // Selected lines that are turned into a list stay one of their own.
    if (before.selection.empty || newRange.from === newRange.to) edges.add(newRange.from).add(newRange.to)
  }
  for (const edge of [...edges].sort((a, b) => b - a)) {
    const { nodeBefore, nodeAfter } = tr.doc.resolve(edge)
    if (nodeBefore && lists.includes(nodeBefore.type.name) && nodeBefore.type === nodeAfter?.type) tr.join(edge)
  }
  return tr.docChanged ? tr : null
}

/** And no change that is undone, or that comes from elsewhere. */
function isWriting(transaction: Transaction): boolean {
  return !isHistoryTransaction(transaction) && transaction.getMeta('addToHistory') !== false
}
