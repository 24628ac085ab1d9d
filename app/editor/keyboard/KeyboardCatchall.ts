import { Extension } from '@tiptap/core'

/** Tab never leads out of the editor, whether somebody had a use for it or not. */
export const KeyboardCatchall = Extension.create({
  name: 'keyboardCatchall',
  priority: 1,
  addKeyboardShortcuts: () => ({ Tab: () => true, 'Shift-Tab': () => true }),
})
