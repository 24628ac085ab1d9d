import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isInTable } from '@tiptap/pm/tables'
import { TASK_NODE } from '@/shared/pageHtml'
import { isInList } from '../lists/insertBesideList'
import { itemNumber } from '../lists/listNumbers'
import { readMarker } from './markdown/Line'
import { staysBesideWords } from './staysBesideWords'
import { withoutWeight } from './withoutWeight'

/**
 * A single line is pasted as words, whatever block it comes from: the line in which they are pasted stays what it is. Only
 * where it takes the place of others does it stay a heading, item or code, and a task with its date.
 */
export const PastedWords = Extension.create({
  name: 'pastedWords',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('pastedWords'), props: { transformPasted } })],
})

function transformPasted(slice: Slice, { state, dragging }: EditorView, isPlain: boolean): Slice {
  // What is dragged within the page is only moved.
  if (dragging) return slice
  const blocks = slice.content.content.map(block => withoutWeight(block))
  const line = lineIn(blocks, endsItem(state))
  if (!line || takesPlace(state, line)) return new Slice(Fragment.from(blocks), slice.openStart, slice.openEnd)
  return new Slice(isPlain ? line.content : withoutNumber(line.content, state), 0, 0)
}

/** "3. Call Bo" goes as "Call Bo" into an empty third item. There "24. May" is a date. */
function withoutNumber(content: Fragment, { selection }: EditorState): Fragment {
  if (!isInList(selection.$from) || staysBesideWords(selection)) return content
  const item = readMarker({ text: content.textBetween(0, content.size, '', '\uFFFC') })
  const isDue = item?.number && [1, itemNumber(selection.$from)].includes(item.number)
  return isDue ? content.cut(item.marker.length) : content
}

/** Whether it takes the place of an empty paragraph or of several lines. In a list, only a task does so, of an empty one. */
function takesPlace(state: EditorState, { type }: Node): boolean {
  const { $from, $to } = state.selection
  const { parent } = $from
  const isEmpty = parent.content.size === 0
  if (isInTable(state)) return false
  if (isInList($from)) return isEmpty && parent.type === type && type.name === TASK_NODE
  const isWithinLine = parent.isTextblock && $from.sameParent($to)
  return !isWithinLine || (isEmpty && parent.type.name === 'paragraph')
}

/** Whether it goes behind all words of an item or a cell. */
function endsItem(state: EditorState): boolean {
  const { $from, $to } = state.selection
  return $to.parentOffset === $to.parent.content.size && (isInList($from) || isInTable(state))
}

/**
 * The line of text that all of this comes to. A cell is none: it can be a whole table. Many programs copy a line with its
 * end. An item or a cell that it ends has no place for the empty line below.
 */
function lineIn([block, ...others]: readonly Node[], isEnd: boolean): Node | null {
  const isMore = isEnd ? others.some(hasContent) : others.length > 0
  if (!block || isMore || block.type.spec.tableRole) return null
  if (!block.isTextblock) return lineIn(block.children, isEnd)
  return block.textContent.includes('\n') ? null : block
}

/** A picture has neither text nor content, and is some. */
function hasContent(block: Node): boolean {
  return Fragment.from(block).textBetween(0, block.nodeSize, '', '\uFFFC') !== ''
}
