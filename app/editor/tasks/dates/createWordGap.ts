import type { EditorState, Transaction } from '@tiptap/pm/state'

const beginsWord = /^[\p{L}\p{N}\p{Ps}\p{Pi}#@]/u

/**
 * When a date is accepted, its words are removed with the blank before them: "Call Ana tomorrow" becomes "Call Ana". If
 * the person types on right there, this puts the blank back, so that "now" makes "Call Ana now" and not "Call Ananow".
 *
 * "Tomorrow 5pm" alone is not removed, since nothing else would be left of the task. What is typed right there takes its
 * place.
 */
export function createWordGap() {
  let wordsBefore: string | null = null
  let isOnlyDate = false
  let date: unknown

  const textBefore = ({ selection: { empty, $from } }: EditorState) =>
    empty ? $from.parent.textBetween(0, $from.parentOffset, null, '\uFFFC') : ''
  const dateOf = ({ selection: { $from } }: EditorState): unknown => $from.parent.attrs.start

  return {
    open(state: EditorState, isDateKept: boolean): void {
      const text = textBefore(state)
      wordsBefore = /\S$/.test(text) ? text : null
      isOnlyDate = isDateKept
      date = dateOf(state)
    },
    /** Ends it as soon as the caret moves, the text changes or the date is undone. */
    follow(state: EditorState): void {
      if (wordsBefore !== null && (textBefore(state) !== wordsBefore || dateOf(state) !== date)) wordsBefore = null
    },
    /** The change that writes the typed text apart. Null if none is needed. */
    write(state: EditorState, text: string): Transaction | null {
      return wordsBefore !== null && beginsWord.test(text) ? writeApart(state, text) : null
    },
    /** The same for an input method (Chinese, for example), which writes the word itself. */
    writeGap: (state: EditorState): Transaction | null => (wordsBefore === null ? null : writeApart(state, '')),
  }

  function writeApart({ tr, selection: { $from } }: EditorState, text: string): Transaction {
    return isOnlyDate ? tr.insertText(text, $from.start(), $from.end()) : tr.insertText(` ${text}`)
  }
}
