import { Extension } from '@tiptap/core'
import { undoInText } from '@/ui/focus/undoInOwnField'

/** After a change of the text Ctrl+Z means that, also where it was chosen in a list, as the language of code is. */
export const UndoInText = Extension.create({
  name: 'undoInText',
  onTransaction({ transaction }) {
    if (transaction.docChanged && transaction.getMeta('addToHistory') !== false) undoInText()
  },
})
