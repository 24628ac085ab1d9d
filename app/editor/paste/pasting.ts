import type { Slice } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { storedForm } from '@/shared/pageHtml/ordinaryHtml'

/** The engine puts this attribute on what it copies. Such content is already formatted and is not read as markdown. */
export const copiedHere = /\bdata-pm-slice\b/

/** Marks what was copied in velnor. Other programs are built on the same engine. */
export const ownCopy = 'data-copied-here'

/** Says which element a line has in a page, where other programs get another one. */
export const lineElement = `${storedForm}-line`

/** Marks what is there for other programs alone, such as the box of a task, and says what it was. */
export const forOthers = `${storedForm}-for-others`

/**
 * Marks a change as pasted: it is undone alone, and counts as no typing. Then the signs and addresses in it are read,
 * unless it `isFinished`, as code is, or a link.
 */
export function asPasted(transaction: Transaction, { isFinished = false } = {}): Transaction {
  transaction.scrollIntoView().setMeta('paste', true)
  return isFinished ? transaction : transaction.setMeta('uiEvent', 'paste')
}

export function isPasted(transaction: Transaction): boolean {
  return transaction.getMeta('paste') === true || transaction.getMeta('uiEvent') === 'drop'
}

/** Leaves the text to the engine, which accepts null for this although its types do not say so. */
export const leaveToEngine = null as unknown as Slice
