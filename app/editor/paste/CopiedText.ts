import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, TextSelection, type EditorState, type Selection } from '@tiptap/pm/state'
import { cellAround } from '@tiptap/pm/tables'
import { readPageWords } from '@/entities/page/plainPageWords'
import { TASK_NODE, writePageHtml } from '@/shared/pageHtml'

/**
 * Prepares what is copied. As plain text it has one line for each line of the page.
 */
export const CopiedText = Extension.create({
  name: 'copiedText',

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('copiedText'),
      props: {
        clipboardTextSerializer: ({ content }) => textOf(Fragment.from(content.content.flatMap(withRowsAsLines)), '\n'),
        transformCopied: (slice, { state }) => withoutPlace(slice, state),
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
 * A part of a line is copied as words, without the heading, quote or item in which it stands, and what stands in a cell
 * without its table.
 */
function withoutPlace(slice: Slice, state: EditorState): Slice {
  // What is dragged need not be selected.
  if (!(state.selection instanceof TextSelection) || !slice.eq(state.selection.content())) return slice
  const { $from, $to, from, to } = withoutTouched(state)
  if (isPartOfLine(state.selection)) {
    const words = $from.parent.content.cut($from.parentOffset, $to.parentOffset)
    return new Slice(Fragment.from(state.schema.nodes.paragraph!.create(null, words)), 1, 1)
  }
  const $cell = cellAround($from)
  if (!$cell || $cell.pos !== cellAround($to)?.pos) return $from.doc.slice(from, to, true)
  const start = $cell.pos + 1
  return $cell.nodeAfter!.slice(from - start, to - start, true)
}

/**
 * The selection, with an empty line in place of the block that its end only touches. Whoever writes on behind the copy is
 * not in the heading or quote that follows here, nor in a task that is done because the next one is.
 */
function withoutTouched({ selection, schema, tr }: EditorState): Selection {
  const { $from, $to } = selection
  if ($to.parentOffset > 0 || $from.sameParent($to)) return selection
  const shared = $from.sharedDepth($to.pos)
  let depth = $to.depth
  while (depth > shared + 1 && $to.index(depth - 1) === 0) depth--
  // Below the line of an item there are only lists.
  if ($to.node(depth - 1).type.name === 'listItem') depth++

  const { type } = $to.node(depth)
  const isItem = type.name === 'listItem'
  const isTask = isItem && $from.parent.type.name === TASK_NODE
  const line = (isTask ? $from.parent.type : schema.nodes.paragraph!).create()
  const place = $to.before(depth)
  tr.replaceWith(place, $to.after(depth), isItem ? type.create(null, line) : line)
  return TextSelection.create(tr.doc, $from.pos, place + (isItem ? 2 : 1))
}

/** A block of code can have several lines. */
function isPartOfLine({ $from, $to }: Selection): boolean {
  const { parent, parentOffset: start } = $from
  const end = $to.parentOffset
  if (!$from.sameParent($to)) return false
  const read = (from: number, to: number) => parent.textBetween(from, to, null, ' ')
  const isWhole = /^$|\n$/.test(read(0, start)) && /^$|^\n/.test(read(end, parent.content.size))
  return !isWhole && !read(start, end).includes('\n')
}
