import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isAndroid } from '@/shared/platform'
import { pressKey } from './PlainKeys'

/**
 * On phones and tablets the engine lets the browser break the line, and reads from the result that Enter was pressed. In
 * the middle of a task or of code it cannot tell, and what follows would be gone. The browser says beforehand what it
 * will do.
 */
export const TouchEnter = Extension.create({
  name: 'touchEnter',
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('touchEnter'),
      props: { handleDOMEvents: { keydown: leaveToBrowser, beforeinput: breakLine } },
    }),
  ],
})

/** While a word is being composed, the engine drops the key on Android tablets that call themselves desktops. */
function leaveToBrowser(view: EditorView, { key }: KeyboardEvent): boolean {
  return key === 'Enter' && view.composing && isAndroid()
}

function breakLine(view: EditorView, event: InputEvent): boolean {
  // The second with Shift.
  if (!['insertParagraph', 'insertLineBreak'].includes(event.inputType)) return false
  const { domObserver, input } = view as unknown as {
    domObserver: { flush(): void }
    input: { lastKeyCode: number; lastIOSEnter: number }
  }
  // By these the engine would press the key too: at once on Android, and a moment later on an iPad or iPhone.
  input.lastKeyCode = input.lastIOSEnter = 0
  // The word that the keyboard has just finished.
  domObserver.flush()
  if (!pressKey(view, 'Enter')) return false
  event.preventDefault()
  return true
}
