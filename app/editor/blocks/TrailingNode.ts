import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'

interface TrailingNodeOptions {
  node: string
  /** After these the page may end. */
  notAfter: string[]
}

/** Below a table, a list or an image there is always a line to go on writing. */
export const TrailingNode = Extension.create<TrailingNodeOptions>({
  name: 'trailingNode',

  addOptions: () => ({ node: 'paragraph', notAfter: ['paragraph'] }),

  addProseMirrorPlugins() {
    const { node, notAfter } = this.options
    return [
      new Plugin({
        key: new PluginKey(this.name),
        appendTransaction(transactions, _before, { doc, schema, tr }) {
          const isChanged = transactions.some(({ docChanged }) => docChanged)
          if (!isChanged || (doc.lastChild && notAfter.includes(doc.lastChild.type.name))) return null
          return tr.insert(doc.content.size, schema.nodes[node]!.create())
        },
      }),
    ]
  },
})
