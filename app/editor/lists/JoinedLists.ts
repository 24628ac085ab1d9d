import { combineTransactionSteps, Extension, getChangedRanges } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { isList } from '@/shared/pageHtml'
import { causeOf } from '../causeOf'

/** Set on a transaction whose new lists must not be joined with those beside them. */
export const MAKES_OWN_LIST = 'makesOwnList'

/**
 * Joins two lists when they come to touch while somebody writes, for example after the line between them was deleted.
 * The gap between two lists looks like an empty line, but could not be removed.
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

/**
 * Whether the change was made by the person just now: not undone, not made elsewhere, and not marked by
 * `MAKES_OWN_LIST`.
 */
export function isWriting(transaction: Transaction): boolean {
  if (causeOf(transaction).getMeta(MAKES_OWN_LIST)) return false
  return !isHistoryTransaction(transaction) && transaction.getMeta('addToHistory') !== false
}
