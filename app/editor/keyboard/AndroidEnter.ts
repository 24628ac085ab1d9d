import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { pressKey } from './PlainKeys'

/**
 * On Android the engine lets the browser break the line, and reads from the result that Enter was pressed. In the middle
 * of a task it cannot tell, and the rest of the text would no longer be one. The browser says beforehand what it will do.
 */
export const AndroidEnter = Extension.create({
  name: 'androidEnter',
  addProseMirrorPlugins: () => [
    new Plugin({ key: new PluginKey('androidEnter'), props: { handleDOMEvents: { beforeinput: breakLine } } }),
  ],
})

function breakLine(view: EditorView, event: InputEvent): boolean {
  if (event.inputType !== 'insertParagraph' || !/Android/.test(navigator.userAgent)) return false
  // The word that the keyboard has just finished.
  const { domObserver } = view as unknown as { domObserver: { flush(): void } }
  domObserver.flush()
  if (!pressKey(view, 'Enter')) return false
  event.preventDefault()
  return true
}
