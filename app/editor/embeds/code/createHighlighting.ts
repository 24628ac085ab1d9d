import type { Node, NodeType } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { highlighter } from './highlighter'

/** In characters. Longer code is not coloured, since that would be done anew at each key. */
const LONGEST_CODE = 50_000

interface Highlighting {
  decorations: DecorationSet
  /** Whether some code waits for the highlighter to be loaded. */
  isWaiting: boolean
}

/** Colours code by its language. After a change only the blocks in the changed range are read again. */
export function createHighlighting(type: NodeType): Plugin<Highlighting> {
  const key = new PluginKey<Highlighting>('highlighting')
  const nothing = { decorations: DecorationSet.empty, isWaiting: false }

  function colour({ decorations, isWaiting }: Highlighting, doc: Node, from = 0, to = doc.content.size): Highlighting {
    const added: Decoration[] = []
    doc.nodesBetween(from, to, (block, position) => {
      if (!block.isTextblock) return true
      // Old colours are removed from any block, since a paragraph may have been code before.
      const old = decorations.find(position + 1, position + block.nodeSize - 1)
      if (old.length) decorations = decorations.remove(old)

      const language = block.type === type ? (block.attrs.language as string | null) : null
      if (!language || block.content.size > LONGEST_CODE) return false
      const library = highlighter.get()
      if (!library) isWaiting = true
      for (const token of library?.highlightCode(block.textContent, language) ?? []) {
        added.push(Decoration.inline(position + 1 + token.from, position + 1 + token.to, { class: token.classes }))
      }
      return false
    })
    return { decorations: added.length ? decorations.add(doc, added) : decorations, isWaiting }
  }

  function apply(transaction: Transaction, before: Highlighting): Highlighting {
    const { doc, mapping } = transaction
    if (transaction.getMeta(key)) return { ...colour(nothing, doc), isWaiting: false }
    const start = transaction.docChanged ? transaction.before.content.findDiffStart(doc.content) : null
    if (!transaction.docChanged) return before
    if (start === null) return colour(nothing, doc)
    const end = transaction.before.content.findDiffEnd(doc.content)?.b ?? start
    const mapped = { ...before, decorations: before.decorations.map(mapping, doc) }
    return colour(
      mapped,
      doc,
      Math.max(0, Math.min(start, end) - 1),
      Math.min(doc.content.size, Math.max(start, end) + 1),
    )
  }

  return new Plugin({
    key,
    state: { init: (_config, { doc }) => colour(nothing, doc), apply },
    props: { decorations: state => key.getState(state)?.decorations },
    view(view) {
      const isWaiting = () => !view.isDestroyed && key.getState(view.state)?.isWaiting
      async function colourWhenLoaded(): Promise<void> {
        await highlighter.load()
        if (isWaiting()) view.dispatch(view.state.tr.setMeta(key, true))
      }
      const update = () => void (isWaiting() && colourWhenLoaded())
      update()
      return { update }
    },
  })
}
