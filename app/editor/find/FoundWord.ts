import { Extension, type Range } from '@tiptap/core'
import { Plugin, PluginKey, Selection } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    foundWord: {
      /** Lights up the place to which a search has led, and puts the caret behind it. */
      showFound: (place: Range) => ReturnType
    }
  }
}

const key = new PluginKey<DecorationSet>('foundWord')

/** It is lit until somebody writes or goes elsewhere, and never selected: the next letter would take its place. */
export const FoundWord = Extension.create({
  name: 'foundWord',

  addCommands: () => ({
    showFound:
      place =>
      ({ tr }) =>
        Boolean(tr.setSelection(Selection.near(tr.doc.resolve(place.to))).setMeta(key, place)),
  }),

  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: {
        init: () => DecorationSet.empty,
        apply(transaction, before) {
          const place = transaction.getMeta(key) as Range | undefined
          if (!place) return transaction.docChanged || transaction.selectionSet ? DecorationSet.empty : before
          const { from, to } = place
          const look = { class: 'search-result-selected' }
          const isBlock = transaction.doc.nodeAt(from)?.isBlock
          const lit = isBlock ? Decoration.node(from, to, look) : Decoration.inline(from, to, look)
          return DecorationSet.create(transaction.doc, [lit])
        },
      },
      props: { decorations: state => key.getState(state) },
    }),
  ],
})
