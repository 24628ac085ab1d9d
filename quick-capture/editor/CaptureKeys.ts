import { Extension } from '@tiptap/core'
import { joinListAbove } from '@/editor/lists/joinLines'

/** Backspace below a list goes on in its last line. In the engine a second one would select that whole line. */
export const CaptureKeys = Extension.create({
  name: 'captureKeys',
  addKeyboardShortcuts() {
    return { Backspace: () => joinListAbove(this.editor) }
  },
})
