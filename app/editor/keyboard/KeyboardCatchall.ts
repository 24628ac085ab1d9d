import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/** Tab never leads out of the text, whether somebody had a use for it or not. */
export const KeyboardCatchall = Extension.create({
  name: 'keyboardCatchall',
  priority: 1,
  addKeyboardShortcuts: () => ({ Tab: () => true, 'Shift-Tab': () => true }),
  addProseMirrorPlugins: () => [new Plugin({ props: { handleDOMEvents: { keydown: leavesBlock } } })],
})

/** Code that is wider than the page can have the focus, to be scrolled. From there Tab goes on as everywhere. */
function leavesBlock({ dom }: { dom: Element }, { key, target }: KeyboardEvent): boolean {
  return key === 'Tab' && target !== dom
}
