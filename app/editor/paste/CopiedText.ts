import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, TextSelection, type EditorState, type Selection } from '@tiptap/pm/state'
import { cellAround, CellSelection } from '@tiptap/pm/tables'
import { TASK_NODE } from '@/shared/pageHtml'
import { withoutSigns, writeCopiedText } from './copiedLines'

/** Prepares what is copied. Pasted here as plain text, it is words. */
export const CopiedText = Extension.create({
  name: 'copiedText',

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('copiedText'),
      props: {
        clipboardTextSerializer: (slice, { state }) => writeCopiedText(slice, state.selection.$from),
        // Other text alone comes from elsewhere, and is read as markdown.
        transformPastedText: (text, isPlain) => (isPlain ? withoutSigns(text) : text),
        transformCopied: (slice, { state }) => withoutPlace(slice, state),
      },
    }),
  ],
})

/**
 * A part of a line is copied as words, without the heading, quote or item in which it stands, and what stands in a cell
 * without its table.
 */
function withoutPlace(slice: Slice, state: EditorState): Slice {
  const { selection } = state
  // What is dragged need not be selected.
  if (!slice.eq(selection.content())) return slice
  const cell = selection instanceof CellSelection && selection.ranges.length === 1 && selection.$anchorCell.nodeAfter
  if (cell) return contentOf(cell)
  if (!(selection instanceof TextSelection)) return slice
  const { $from, $to, from, to } = withoutTouched(state)
  if (isPartOfLine(selection)) {
    const words = $from.parent.content.cut($from.parentOffset, $to.parentOffset)
    return new Slice(Fragment.from(state.schema.nodes.paragraph!.create(null, words)), 1, 1)
  }
  const $cell = cellAround($from)
  if (!$cell || $cell.pos !== cellAround($to)?.pos) return $from.doc.slice(from, to, true)
  const start = $cell.pos + 1
  return $cell.nodeAfter!.slice(from - start, to - start, true)
}

/**
 * What stands in a cell. A first line joins the one in which it is pasted, but a list keeps its first item. Whoever writes
 * on does so behind the last line.
 */
function contentOf({ content }: Node): Slice {
  return new Slice(content, Number(content.firstChild!.isTextblock), Slice.maxOpen(content).openEnd)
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
