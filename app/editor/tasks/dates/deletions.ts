import type { Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { behindWord } from '../../behindWord'
import { isTyping } from '../../suggestions/isTyping'

/** Whether letters of a line were deleted, and the caret is now behind its text, or in its last word. */
export function isMending(transaction: Transaction): boolean {
  return isDeletion(transaction) && isInLastWord(transaction)
}

/** The same with more text behind the caret. There Enter makes two lines of it. */
export function isSplitting(transaction: Transaction): boolean {
  return isDeletion(transaction) && !isInLastWord(transaction)
}

function isInLastWord({ doc, selection: { $from } }: Transaction): boolean {
  return behindWord(doc, $from.pos) === $from.end()
}

function isDeletion(transaction: Transaction): boolean {
  const isInLine = transaction.steps.every((step, at) => {
    if (!(step instanceof ReplaceStep) || step.slice.size > 0) return false
    return transaction.docs[at]!.resolve(step.from).sameParent(transaction.docs[at]!.resolve(step.to))
  })
  return isInLine && isTyping(transaction)
}
