import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import { readPageWords } from '@/entities/page/plainPageWords'
import { writePageHtml } from '@/shared/pageHtml'

/** What is copied: as text a line for every line, and of a list no more than was selected. */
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

/** Others make cells of a row again where its texts are parted by tabs. */
function withRowsAsLines(block: Node): Node | readonly Node[] {
  if (block.type.name !== 'table') return block
  const { schema } = block.type
  return block.content.content.map(row => {
    const text = row.content.content.map(cell => textOf(cell.content, ' ')).join('\t')
    return schema.nodes.paragraph!.create(null, text ? schema.text(text) : null)
  })
}

/** What can be read in place of an element that is no text. */
export function textOfElement(node: Node): string {
  return readPageWords(writePageHtml(node.type.schema.nodes.doc!.create(null, node)))
    .map(({ text }) => text)
    .join('')
    .trim()
}

/** A few words of a list's line are words: pasted into an empty line they must not bring the list along. */
function withoutList(slice: Slice, { selection: { $from, $to } }: EditorState): Slice {
  const isInOneLine = $from.sameParent($to) && $from.parent.isTextblock
  const isWholeLine = $from.parentOffset === 0 && $to.parentOffset === $to.parent.content.size
  const isInList = $from.node(-1)?.type.name === 'listItem'
  if (!isInOneLine || isWholeLine || !isInList) return slice
  return new Slice($from.parent.content.cut($from.parentOffset, $to.parentOffset), 0, 0)
}
