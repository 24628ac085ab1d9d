import type { Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { isTyping } from '../../suggestions/isTyping'

/** What somebody did to the words within a line. */
export type Writing = 'typed' | 'deleted'

/** Null: they split, joined or deleted lines, or took a date, which changes more than words. */
export function writingOf(transaction: Transaction): Writing | null {
  const { steps, docs } = transaction
  const isInLine = steps.every((step, at): step is ReplaceStep => {
    if (!(step instanceof ReplaceStep) || step.slice.openStart > 0) return false
    const $from = docs[at]!.resolve(step.from)
    return $from.parent.isTextblock && $from.sameParent(docs[at]!.resolve(step.to))
  })
  if (!isInLine || !isTyping(transaction)) return null
  return steps.some(({ slice }) => slice.size > 0) ? 'typed' : 'deleted'
}
