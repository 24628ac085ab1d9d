import { Extension } from '@tiptap/core'

/**
 * A browser that gives the focus to an empty page puts the caret before its line, and says that it is in it. After a
 * table was pasted there, the next letters would go into its first cell.
 */
export const CaretInLine = Extension.create({
  name: 'caretInLine',

  onFocus() {
    const caret = getSelection()
    if (caret?.isCollapsed && this.editor.view.dom.contains(caret.anchorNode)) {
      caret.collapse(caret.anchorNode, caret.anchorOffset)
    }
  },
})
