import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, Selection } from '@tiptap/pm/state'
import { hasModifier } from '@/ui/focus/fields'
import type { EditorContext } from '../EditorContext'

/** The arrow up at the start of the page moves the caret into the title. */
export function createKeyUpHandler(context: EditorContext) {
  return Extension.create({
    name: 'keyUpHandler',
    priority: 999_999_999,

    addProseMirrorPlugins: () => [
      new Plugin({
        key: new PluginKey('key-handler'),
        props: {
          handleKeyDown({ state: { doc, selection } }, event) {
            // With other keys, the arrow moves a block or extends the selection.
            const isPlain = event.key === 'ArrowUp' && !event.shiftKey && !hasModifier(event)
            const isAtStart = selection.eq(Selection.atStart(doc)) || selection.head === 0
            if (!isPlain || !isAtStart || !selection.empty) return false
            event.preventDefault()
            event.stopPropagation()
            context.emit('keyUp')
            return true
          },
        },
      }),
    ],
  })
}
