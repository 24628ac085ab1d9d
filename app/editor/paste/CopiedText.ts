import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import { readPageWords } from '@/entities/page/plainPageWords'
import { writePageHtml } from '@/shared/pageHtml'

/**
 * Prepares what is copied. As plain text it has one line for each line of the page, and of a list only what was
 * selected.
 */
export const CopiedText = Extension.create({
  name: 'copiedText',

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('copiedText'),
      props: {
        clipboardTextSerializer: ({ content }) => textOf(Fragment.from(content.content.flatMap(withRowsAsLines)), '\n'),
        transformCopied: (slice, { state }) => withoutList(slice, state),
      },
    }),
  ],
})

function textOf(content: Fragment, separator: string): string {
  return content.textBetween(0, content.size, separator, textOfElement)
}

/** Rows as lines, with tabs between the cells. Spreadsheets make cells of that again. Some rows come without a table. */
function withRowsAsLines(block: Node): Node | readonly Node[] {
  const { schema, name } = block.type
  if (name === 'table') return block.children.flatMap(withRowsAsLines)
  if (name !== 'tableRow') return block
  const text = block.children.map(cell => textOf(cell.content, ' ')).join('\t')
  return schema.nodes.paragraph!.create(null, text ? schema.text(text) : null)
}

/** The text that stands for a link, formula or the like: its title or source. */
export function textOfElement(node: Node): string {
  return readPageWords(writePageHtml(node.type.schema.nodes.doc!.create(null, node)))
    .map(({ text }) => text)
    .join('')
    .trim()
}

/**
 * If only a few words of a list item are copied, the list around them is left out. Otherwise pasting them into an empty
 * line would make a list there.
 */
function withoutList(slice: Slice, { selection: { $from, $to } }: EditorState): Slice {
  const isInOneLine = $from.sameParent($to) && $from.parent.isTextblock
  const isWholeLine = $from.parentOffset === 0 && $to.parentOffset === $to.parent.content.size
  const isInList = $from.node(-1)?.type.name === 'listItem'
  if (!isInOneLine || isWholeLine || !isInList) return slice
  return new Slice($from.parent.content.cut($from.parentOffset, $to.parentOffset), 0, 0)
}
