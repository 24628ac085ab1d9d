import { Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { Plugin, type EditorState, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isPasted } from '../paste/pasting'
import { historyKey } from './OthersLines'

/**
 * What is pasted or dropped is undone alone, and not together with what was typed right before or after it. What
 * replaces a selection is not undone together with what was typed before: that may be the replaced text. Nor is a new
 * line: whoever writes without a pause would lose all lines at once.
 */
export const OwnStep = Extension.create({
  name: 'ownStep',
  dispatchTransaction({ transaction, next }) {
    const { state } = this.editor
    const isAlone = isPasted(transaction)
    const goesOn = state.selection.empty || isSameWord(transaction, state)
    if (!transaction.docChanged || (!isAlone && goesOn)) return next(transaction)
    next(closeHistory(transaction))
    if (isAlone) next(closeHistory(this.editor.state.tr))
  },
  addProseMirrorPlugins: () => [new Plugin({ props: { handleDOMEvents: { keydown } } })],
})

/** Whether the last change belongs to the same composed word. That can begin with a selected blank. */
function isSameWord(transaction: Transaction, state: EditorState): boolean {
  const { prevComposition } = historyKey.getState(state) as { prevComposition: number }
  return transaction.getMeta('composition') === prevComposition
}

function keydown({ state, dispatch }: EditorView, { key, isComposing }: KeyboardEvent): void {
  if (key === 'Enter' && !isComposing) dispatch(closeHistory(state.tr))
}
