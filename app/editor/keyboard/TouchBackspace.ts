import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isAndroid } from '@/shared/platform'
import { pressKey } from './PlainKeys'

/**
 * Many keyboards of Android send no key for Backspace, and the browser deletes. Within a line it may. Over the border of
 * lines it knows nothing of tables, dates and headings, and does it even if it is told not to. That is taken back, and
 * the key pressed.
 */
export const TouchBackspace = Extension.create({
  name: 'touchBackspace',
  addProseMirrorPlugins: () => (isAndroid() ? [createPlugin()] : []),
})

function createPlugin(): Plugin {
  let finish: (() => void) | null = null

  function deleteByKey(view: EditorView, event: InputEvent): boolean {
    if (!event.inputType.endsWith('Backward') || isInLine(view, event)) return false
    const { domObserver } = view as unknown as {
      domObserver: {
        flushSoon(): void
        forceFlush(): void
        pendingRecords(): MutationRecord[]
        stopped(act: () => void): void
      }
    }
    // Until then the engine reads nothing by itself.
    domObserver.flushSoon()
    finish = () => {
      clearTimeout(timer)
      finish = null
      const changes = domObserver.pendingRecords().splice(0)
      domObserver.stopped(() => changes.reverse().forEach(takeBack))
      // The browser has also moved the caret.
      view.focus()
      domObserver.forceFlush()
      pressKey(view, 'Backspace')
    }
    const timer = setTimeout(finish)
    return true
  }

  const handleDOMEvents = {
    beforeinput: deleteByKey,
    // Otherwise the engine would be made to read at once.
    input: () => finish !== null,
    // On a slow phone the next key comes before the timer.
    keydown: () => finish?.(),
  }
  return new Plugin({ key: new PluginKey('touchBackspace'), props: { handleDOMEvents } })
}

/** Whether it deletes within a line, such as a word behind the caret that a suggestion replaces. */
function isInLine(view: EditorView, event: InputEvent): boolean {
  const [range] = event.getTargetRanges()
  if (!range || range.collapsed) return false
  const $from = view.state.doc.resolve(view.posAtDOM(range.startContainer, range.startOffset))
  const to = view.posAtDOM(range.endContainer, range.endOffset)
  return $from.parent.inlineContent && to <= $from.end()
}

function takeBack({ type, target, oldValue, addedNodes, removedNodes, nextSibling }: MutationRecord): void {
  if (type === 'characterData') target.nodeValue = oldValue
  for (const node of addedNodes) target.removeChild(node)
  for (const node of removedNodes) target.insertBefore(node, nextSibling)
}
