import { Heading } from '@tiptap/extension-heading'
import { asTextInCells } from './asTextInCells'

/** Backspace at the start of a heading first turns it into a paragraph. */
export const EditorHeading = asTextInCells(Heading).extend({
  addKeyboardShortcuts() {
    const { editor, name } = this
    return {
      ...this.parent?.(),
      Backspace: () => {
        const { $from, empty } = editor.state.selection
        const isAtStart = empty && $from.parent.type.name === name && $from.parentOffset === 0
        return isAtStart && editor.commands.setParagraph()
      },
    }
  },
})
