import { combineTransactionSteps, Extension, getChangedRanges } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { isList } from '@/shared/pageHtml'

/** Marks a change whose lists keep to themselves. */
export const MAKES_OWN_LIST = 'makesOwnList'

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
    edges.add(newRange.from).add(newRange.to)
  }
  for (const edge of [...edges].sort((a, b) => b - a)) {
    const { nodeBefore, nodeAfter } = tr.doc.resolve(edge)
    if (nodeBefore && isList(nodeBefore.type) && nodeBefore.type === nodeAfter?.type) tr.join(edge)
  }
  return tr.docChanged ? tr : null
}

/** And no change that is undone, comes from elsewhere or makes a list of its own. */
function isWriting(transaction: Transaction): boolean {
  const cause = (transaction.getMeta('appendedTransaction') as Transaction | undefined) ?? transaction
  if (cause.getMeta(MAKES_OWN_LIST)) return false
  return !isHistoryTransaction(transaction) && transaction.getMeta('addToHistory') !== false
}
