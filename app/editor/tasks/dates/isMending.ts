import type { Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { behindWord } from '../../behindWord'
import { isTyping } from '../../suggestions/isTyping'

/** Whether letters of a line were deleted, and the caret is now behind its text, or in its last word. */
export function isMending(transaction: Transaction): boolean {
  const { doc, docs, steps, selection } = transaction
  const isInLine = steps.every((step, at) => {
    if (!(step instanceof ReplaceStep) || step.slice.size > 0) return false
    return docs[at]!.resolve(step.from).sameParent(docs[at]!.resolve(step.to))
  })
  return isInLine && isTyping(transaction) && behindWord(doc, selection.from) === selection.$from.end()
}
