import { Extension, type Range } from '@tiptap/core'
import { Plugin, PluginKey, Selection } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    foundWord: {
      /** Lights up the words to which a search has led, and puts the caret behind the last one. */
      showFound: (words: readonly Range[]) => ReturnType
    }
  }
}

const key = new PluginKey<DecorationSet>('foundWord')

/** They are lit until somebody writes or goes elsewhere, and never selected: the next letter would take their place. */
export const FoundWord = Extension.create({
  name: 'foundWord',

  addCommands: () => ({
    showFound:
      words =>
      ({ tr }) =>
        Boolean(
          tr
            .setSelection(Selection.near(tr.doc.resolve(words.at(-1)!.to)))
            .setMeta(key, words)
            .scrollIntoView(),
        ),
  }),

  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: {
        init: () => DecorationSet.empty,
        apply(transaction, before) {
          const { doc } = transaction
          const words = transaction.getMeta(key) as readonly Range[] | undefined
          if (!words) return transaction.docChanged || transaction.selectionSet ? DecorationSet.empty : before
          const look = { class: 'search-result-selected' }
          const lit = words.map(({ from, to }) => {
            return doc.nodeAt(from)?.isBlock ? Decoration.node(from, to, look) : Decoration.inline(from, to, look)
          })
          return DecorationSet.create(doc, lit)
        },
      },
      props: { decorations: state => key.getState(state) },
    }),
  ],
})
