import type { EditorState, Transaction } from '@tiptap/pm/state'

const beginsWord = /^[\p{L}\p{N}\p{Ps}\p{Pi}#@]/u

/**
 * When a date is accepted, its words are removed with the blank before them: "Call Ana tomorrow" becomes "Call Ana". If
 * the person types on right there, this puts the blank back, so that "now" makes "Call Ana now" and not "Call Ananow".
 */
export function createWordGap() {
  let wordsBefore: string | null = null

  const textBefore = ({ selection: { empty, $from } }: EditorState) =>
    empty ? $from.parent.textBetween(0, $from.parentOffset, null, '\uFFFC') : ''

  return {
    open(state: EditorState): void {
      const text = textBefore(state)
      wordsBefore = /\S$/.test(text) ? text : null
    },
    /** Ends it as soon as the caret moves or the text changes. */
    follow(state: EditorState): void {
      if (wordsBefore !== null && textBefore(state) !== wordsBefore) wordsBefore = null
    },
    /** The change that writes the typed text with a blank before it. Null if none is needed. */
    write(state: EditorState, text: string): Transaction | null {
      return wordsBefore !== null && beginsWord.test(text) ? state.tr.insertText(` ${text}`) : null
    },
    /** The same for an input method (Chinese, for example), which writes the word itself: only the blank. */
    writeBlank: (state: EditorState): Transaction | null => (wordsBefore === null ? null : state.tr.insertText(' ')),
  }
}
