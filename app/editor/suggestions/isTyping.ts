import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Transaction } from '@tiptap/pm/state'

/** Whether the change was typed: not pasted, undone or made elsewhere. */
export function isTyping(transaction: Transaction): boolean {
  if (!transaction.docChanged || isHistoryTransaction(transaction)) return false
  return !['paste', 'uiEvent'].some(mark => transaction.getMeta(mark)) && transaction.getMeta('addToHistory') !== false
}
