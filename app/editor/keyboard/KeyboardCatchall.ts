import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/** Tab never moves the focus out of the text, even if no extension uses it at this place. */
export const KeyboardCatchall = Extension.create({
  name: 'keyboardCatchall',
  priority: 1,
  addKeyboardShortcuts: () => ({ Tab: () => true, 'Shift-Tab': () => true }),
  addProseMirrorPlugins: () => [new Plugin({ props: { handleDOMEvents: { keydown: leavesBlock } } })],
})

/** Wide code can have the focus of its own, to be scrolled by keys. There Tab works as everywhere in the window. */
function leavesBlock({ dom }: { dom: Element }, { key, target }: KeyboardEvent): boolean {
  return key === 'Tab' && target !== dom
}
