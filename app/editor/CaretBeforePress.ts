import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, type SelectionBookmark } from '@tiptap/pm/state'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    caretBeforePress: {
      /** For a click that leads elsewhere. Whoever comes back goes on writing where they were, not at the link. */
      returnCaret: () => ReturnType
    }
  }
}

interface PressStorage {
  caret: SelectionBookmark | null
  /** Of the page at that time. After a change the caret would be elsewhere. */
  size: number
}

/** Remembers where the caret was when the pointer was pressed: by the time of the click it is there. */
export const CaretBeforePress = Extension.create<object, PressStorage>({
  name: 'caretBeforePress',
  addStorage: () => ({ caret: null, size: 0 }),

  addCommands() {
    return {
      returnCaret:
        () =>
        ({ tr }) => {
          const { caret, size } = this.storage
          if (!caret || size !== tr.doc.content.size) return false
          tr.setSelection(caret.resolve(tr.doc))
          return true
        },
    }
  },

  addProseMirrorPlugins() {
    const { storage } = this
    return [
      new Plugin({
        key: new PluginKey('caretBeforePress'),
        view(view) {
          const { dom } = view
          function remember(): void {
            const { doc, selection } = view.state
            Object.assign(storage, { caret: selection.getBookmark(), size: doc.content.size })
          }
          const forget = () => void (storage.caret = null)
          // Captured, because mentions and pictures keep the press from the engine.
          dom.addEventListener('mousedown', remember, { capture: true })
          // A link that is opened by a key leaves the caret where the keys have brought it.
          dom.addEventListener('keydown', forget, { capture: true })
          return {
            destroy() {
              dom.removeEventListener('mousedown', remember, { capture: true })
              dom.removeEventListener('keydown', forget, { capture: true })
            },
          }
        },
      }),
    ]
  },
})
