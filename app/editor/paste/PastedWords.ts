import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isInTable } from '@tiptap/pm/tables'
import { isInList } from '../lists/insertBesideList'
import { withoutWeight } from './withoutWeight'

/**
 * A single line is pasted as words, whatever block it comes from: the line in which they are pasted stays what it is. Only
 * an empty paragraph becomes the heading, item or code that the other one was.
 */
export const PastedWords = Extension.create({
  name: 'pastedWords',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('pastedWords'), props: { transformPasted } })],
})

function transformPasted(slice: Slice, { state, dragging }: EditorView): Slice {
  // What is dragged within the page is only moved.
  if (dragging) return slice
  const blocks = slice.content.content.map(block => withoutWeight(block))
  const line = isEmptyParagraph(state) ? null : lineIn(blocks)
  return line ? new Slice(line.content, 0, 0) : new Slice(Fragment.from(blocks), slice.openStart, slice.openEnd)
}

/** One that stands for itself, and not for an item or cell. */
function isEmptyParagraph(state: EditorState): boolean {
  const { $from } = state.selection
  const { type, content } = $from.parent
  return type.name === 'paragraph' && content.size === 0 && !isInList($from) && !isInTable(state)
}

/** The line of text that all of this comes to. A cell is none: it can be a whole table. */
function lineIn([block, ...others]: readonly Node[]): Node | null {
  if (!block || others.length > 0 || block.type.spec.tableRole) return null
  if (!block.isTextblock) return lineIn(block.children)
  return block.textContent.includes('\n') ? null : block
}
