import type { Transaction } from '@tiptap/pm/state'

/** The change from which this one followed, such as the letter after which a link was made; otherwise the change itself. */
export function causeOf(transaction: Transaction): Transaction {
  return (transaction.getMeta('appendedTransaction') as Transaction | undefined) ?? transaction
}
