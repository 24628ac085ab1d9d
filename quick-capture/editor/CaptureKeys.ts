import { Extension } from '@tiptap/core'
import { joinListAbove } from '@/editor/lists/joinLines'

/** Backspace below a list. The engine would select the list, and the next letter would take its place. */
export const CaptureKeys = Extension.create({
  name: 'captureKeys',
  addKeyboardShortcuts() {
    return { Backspace: () => joinListAbove(this.editor) }
  },
})
