import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, type Selection } from '@tiptap/pm/state'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    caretBeforePress: {
      /** For a click that leads elsewhere. Whoever comes back goes on writing where they were, not at the link. */
      returnCaret: () => ReturnType
    }
  }
}

/** Remembers where the caret was when the pointer was pressed: by the time of the click it is there. */
export const CaretBeforePress = Extension.create<object, { selection: Selection | null }>({
  name: 'caretBeforePress',
  addStorage: () => ({ selection: null }),

  addCommands() {
    return {
      returnCaret:
        () =>
        ({ tr }) => {
          const { selection } = this.storage
          const isKnown = selection?.$from.doc === tr.doc
          if (isKnown) tr.setSelection(selection)
          return isKnown
        },
    }
  },

  addProseMirrorPlugins() {
    const { storage } = this
    return [
      new Plugin({
        key: new PluginKey('caretBeforePress'),
        view(view) {
          const remember = () => void (storage.selection = view.state.selection)
          const { dom } = view
          // Captured, because mentions and pictures keep the press from the engine.
          dom.addEventListener('mousedown', remember, { capture: true })
          return { destroy: () => dom.removeEventListener('mousedown', remember, { capture: true }) }
        },
      }),
    ]
  },
})
