import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node, type ResolvedPos } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { isList } from '@/shared/pageHtml'
import { readMarkdownLines } from '../paste/markdown/readMarkdownLines'
import { toParagraphs } from '../paste/markdown/toParagraphs'
import { asPasted, leaveToEngine, ownCopy } from '../paste/pasting'
import { staysBesideWords } from '../paste/staysBesideWords'
import { fitsIntoList } from './fitsIntoList'
import { isInList } from './insertBesideList'
import { itemNumber } from './listNumbers'

/** Elements that are more than lines of text. */
const otherBlocks = /<(?:[uo]l|li|table|h[1-6r]|pre|blockquote|img|iframe|video)\b/i

/** Several lines that are pasted into a list become items of that list, or tasks if the caret is in a task. */
export const PastedLines = Extension.create({
  name: 'pastedLines',

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('pastedLines'),
      props: {
        clipboardTextParser(text, $context, isPlain, { state: { selection } }) {
          const { schema } = $context.doc.type
          if (isPlain || !isInList($context)) return leaveToEngine

          const lines = toParagraphs(text, schema)
          const paragraphs = lines.filter(({ textContent }) => textContent.trim())
          const isOneLine = paragraphs.length < 2
          if (isOneLine && staysBesideWords(selection)) return leaveToEngine
          const due = itemNumber($context)
          const whole = readMarkdownLines(lines, schema, due)
          if (whole && !fitsIntoList(whole)) return isOneLine ? leaveToEngine : new Slice(Fragment.from(whole), 0, 0)

          const markdown = readMarkdownLines(paragraphs, schema, due)
          if (!markdown && isOneLine) return leaveToEngine
          const items = markdown ?? linesLike($context, paragraphs)
          // A list begins below the words behind which it is pasted.
          const isBelow = isList(items[0]!.type) && $context.parentOffset > 0
          return toItems($context, isBelow ? [schema.nodes.paragraph!.create(), ...items] : items)
        },

        // Lines copied from a web page or from a page of ours come as paragraphs. The engine would put them below the
        // item, or split the list.
        handlePaste({ state: { selection, tr }, dispatch }, { clipboardData }, { content }) {
          const html = clipboardData?.getData('text/html')
          if (!html || otherBlocks.test(html) || !isInList(selection.$from)) return false
          if (html.includes(ownCopy) && content.content.some(({ type }) => type.name !== 'paragraph')) return false
          const lines: Node[] = []
          content.descendants(node => void (node.isTextblock && node.content.size > 0 && lines.push(node)))
          if (lines.length < 2) return false
          tr.replaceSelection(toItems(selection.$from, linesLike(selection.$from, lines)))
          dispatch(asPasted(tr))
          return true
        },
      },
    }),
  ],
})

export function linesLike({ parent }: ResolvedPos, lines: readonly Node[]): Node[] {
  return lines.map(({ content }) => parent.type.create(null, content))
}

function toItems($line: ResolvedPos, blocks: readonly Node[]): Slice {
  const { listItem } = $line.doc.type.schema.nodes
  const items = blocks.flatMap(block => (isList(block.type) ? block.children : [listItem!.create(null, block)]))
  return Slice.maxOpen(Fragment.from($line.node(-2).type.create(null, items)))
}
