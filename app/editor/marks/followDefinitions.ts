import type { MarkType, Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { findAddresses, isSafeAddress, type Addresses } from '@/shared/pageHtml/patterns'

/**
 * Keeps links by reference up to date. In markdown, "[the plan][1]" takes its address from a line such as "[1]:
 * https://example.org" in the same page. When that line is edited, the link gets the new address.
 */
export function followDefinitions(type: MarkType): Plugin {
  return new Plugin({
    key: new PluginKey('followDefinitions'),
    appendTransaction(transactions, before, { doc, tr }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      const addresses = addressesIn(doc)
      const former = addresses.size > 0 ? addressesIn(before.doc) : addresses
      const isChanged = ([name, address]: [string, string]) => former.has(name) && former.get(name) !== address
      const changed = new Map([...addresses].filter(isChanged))
      if (changed.size === 0) return null

      doc.descendants(({ marks, nodeSize }, position) => {
        const link = type.isInSet(marks)
        const href = changed.get(link?.attrs.reference as string)
        if (link && href && isSafeAddress(href))
          tr.addMark(position, position + nodeSize, type.create({ ...link.attrs, href }))
      })
      return tr.docChanged ? tr : null
    },
  })
}

/** As in a file, a line in a quote, a list or code defines nothing. */
export function addressesIn(doc: Node): Addresses {
  const lines = doc.children.filter(({ type, firstChild }) => {
    return type.name === 'paragraph' && firstChild?.text?.includes(']:')
  })
  return findAddresses(lines.map(({ textContent }) => textContent))
}
