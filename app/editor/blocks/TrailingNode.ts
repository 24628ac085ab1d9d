import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'

interface TrailingNodeOptions {
  node: string
  /** Names of blocks with which a page may end. */
  notAfter: string[]
}

/** Keeps an empty line at the end of the page below a table, list or image, so that one can go on writing there. */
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
