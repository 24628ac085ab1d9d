import { Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { Plugin, type EditorState } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isPasted } from '../paste/pasting'

/**
 * What is pasted or dropped is undone alone, and not together with what was typed right before or after it. What
 * replaces a selection is not undone together with what was typed before: that may be the replaced text. Nor is a new
 * line: whoever writes without a pause would lose all lines at once.
 */
export const OwnStep = Extension.create({
  name: 'ownStep',
  dispatchTransaction({ transaction, next }) {
    const isAlone = isPasted(transaction)
    if (!transaction.docChanged || (!isAlone && !isTextSelected(this.editor.state))) return next(transaction)
    next(closeHistory(transaction))
    if (isAlone) next(closeHistory(this.editor.state.tr))
  },
  addProseMirrorPlugins: () => [new Plugin({ props: { handleDOMEvents: { keydown } } })],
})

/** A blank is no text: a composed word replaces one where it takes the place of several lines. */
function isTextSelected({ doc, selection: { empty, from, to } }: EditorState): boolean {
  return !empty && doc.textBetween(from, to) !== ' '
}

function keydown({ state, dispatch }: EditorView, { key, isComposing }: KeyboardEvent): void {
  if (key === 'Enter' && !isComposing) dispatch(closeHistory(state.tr))
}
