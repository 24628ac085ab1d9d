import type { EditorState, Transaction } from '@tiptap/pm/state'

const beginsWord = /^[\p{L}\p{N}\p{Ps}\p{Pi}#@]/u

/**
 * The words of an accepted date go with the blank before them, and none is left at the end of a task. Whoever writes on
 * right there begins a new word.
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
    /** It is over once the caret has been elsewhere. */
    follow(state: EditorState): void {
      if (wordsBefore !== null && textBefore(state) !== wordsBefore) wordsBefore = null
    },
    /** The change that writes the text apart from those words, if it has to be. */
    write(state: EditorState, text: string): Transaction | null {
      return wordsBefore !== null && beginsWord.test(text) ? state.tr.insertText(` ${text}`) : null
    },
    /** The same for a word that an input method is about to write. */
    writeBlank: (state: EditorState): Transaction | null => (wordsBefore === null ? null : state.tr.insertText(' ')),
  }
}
