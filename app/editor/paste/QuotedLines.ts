import { Extension } from '@tiptap/core'
import { Slice, type Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/**
 * Lines of a quote that are pasted into a quote become lines of it. The engine only does so if both quotes have the same
 * attributes, and each has an id of its own. It would put a quote into the quote.
 */
export const QuotedLines = Extension.create({
  name: 'quotedLines',
  addProseMirrorPlugins: () => [
    new Plugin({ key: new PluginKey('quotedLines'), props: { transformPasted: withoutQuote } }),
  ],
})

function withoutQuote(slice: Slice, { state }: EditorView): Slice {
  const { content, openStart, openEnd } = slice
  const isOpenQuote = content.childCount === 1 && isQuote(content.firstChild) && openStart > 0 && openEnd > 0
  const { $from } = state.selection
  const isInQuote = isOpenQuote && Array.from({ length: $from.depth }, (_, depth) => $from.node(depth)).some(isQuote)
  return isInQuote ? new Slice(content.firstChild!.content, openStart - 1, openEnd - 1) : slice
}

function isQuote(node: Node | null): boolean {
  return node?.type.name === 'blockquote'
}
