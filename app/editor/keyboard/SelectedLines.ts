import { Extension, type Editor } from '@tiptap/core'
import { Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { pressKey } from './PlainKeys'

/** What Enter and letters do when they replace a selection of several lines. */
export const SelectedLines = Extension.create({
  name: 'selectedLines',
  // Whoever waits for certain letters or keys is asked first.
  priority: 2,
  addKeyboardShortcuts() {
    return { Enter: () => breakWholeLines(this.editor) }
  },
  addProseMirrorPlugins: () => [
    new Plugin({ key: new PluginKey('selectedLines'), props: { handleTextInput: stayBehindText } }),
  ],
})

/**
 * Shift+ArrowDown selects up to the start of the next line. Deleting that removes whole lines, after which the engine
 * finds no line to break, and Enter would do nothing.
 */
function breakWholeLines({ commands, state: { selection }, view }: Editor): boolean {
  if (!hasLines(selection) || selection.$from.parentOffset > 0) return false
  return commands.deleteSelection() && pressKey(view, 'Enter')
}

/**
 * The caret stays behind the typed letter. Where the last line cannot be joined with the first, such as a text with a
 * link and code, the engine would put it into the last one, and the next letter would go there.
 */
function stayBehindText(
  { dispatch, state: { selection } }: EditorView,
  from: number,
  _to: number,
  text: string,
  type: () => Transaction,
): boolean {
  if (!hasLines(selection)) return false
  const typed = type()
  const end = from + text.length
  if (typed.selection.from <= end || typed.doc.textBetween(from, end) !== text) return false
  dispatch(typed.setSelection(TextSelection.create(typed.doc, end)))
  return true
}

function hasLines(selection: Editor['state']['selection']): boolean {
  return selection instanceof TextSelection && !selection.$from.sameParent(selection.$to)
}
