import { Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'

/** What is pasted or dropped is undone alone, and not together with what was typed right before or after it. */
export const OwnStep = Extension.create({
  name: 'ownStep',
  dispatchTransaction({ transaction, next }) {
    const isPasted = transaction.getMeta('paste') === true || transaction.getMeta('uiEvent') === 'drop'
    if (!transaction.docChanged || !isPasted) return next(transaction)
    next(closeHistory(transaction))
    next(closeHistory(this.editor.state.tr))
  },
})
