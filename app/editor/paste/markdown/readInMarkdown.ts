import type { PasteRule } from '@tiptap/core'
import { isWritten } from './isWritten'

/** Lets a rule for pasted signs leave them as they are in code, and in a text that has its form already. */
export function readInMarkdown(rule: PasteRule): PasteRule {
  const { handler } = rule
  rule.handler = props => {
    const { state, pasteEvent, dropEvent } = props
    const { from, to } = props.range
    const { code } = state.schema.marks
    const isCode = code && [from, to - 1].some(sign => state.doc.rangeHasMark(sign, sign + 1, code))
    const mayBeSigns = isWritten(pasteEvent?.clipboardData) && isWritten(dropEvent?.dataTransfer)
    return isCode || !mayBeSigns ? undefined : handler(props)
  }
  return rule
}
