import type { Editor } from '@tiptap/core'

/** Makes what is typed next at the caret plain text, without bold and the like. */
export function leaveMarks({ state, view }: Editor): void {
  const { empty, $from } = state.selection
  const marks = state.storedMarks ?? $from.marks()
  if (empty && marks.length > 0) view.dispatch(state.tr.setStoredMarks([]))
}
