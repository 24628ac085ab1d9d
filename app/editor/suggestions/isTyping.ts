import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Transaction } from '@tiptap/pm/state'

/** A change that is neither pasted, nor undone, nor brought from elsewhere. */
export function isTyping(transaction: Transaction): boolean {
  if (!transaction.docChanged || isHistoryTransaction(transaction)) return false
  return !transaction.getMeta('uiEvent') && transaction.getMeta('addToHistory') !== false
}
