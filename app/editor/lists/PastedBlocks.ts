import { Extension } from '@tiptap/core'
import type { Node, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { insertBlocks } from '../embeds/insertBlocks'
import { fitsIntoList } from './fitsIntoList'
import { isInList } from './insertBesideList'

/** What no list can hold is pasted beside the line. The engine would tear the list open and fill it with empty items. */
export const PastedBlocks = Extension.create({
  name: 'pastedBlocks',
  // After those that know a kind of block.
  priority: 2,
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('pastedBlocks'), props: { handlePaste } })],
})

function handlePaste({ state: { selection, tr }, dispatch }: EditorView, _event: Event, slice: Slice): boolean {
  const blocks = slice.content.content
  if (!isInList(selection.$from) || fitsIntoList(blocks) || isWords(blocks) || !blocks.every(isWhole)) return false
  insertBlocks(tr, blocks)
  dispatch(tr.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
  return true
}

/** One line, out of whatever it was copied. */
function isWords([block, ...others]: readonly Node[]): boolean {
  if (!block || others.length > 0) return false
  return block.isTextblock ? !block.textContent.includes('\n') : isWords(block.children)
}

/** What was copied can begin in the middle of something, such as of a table or an item. */
function isWhole(block: Node): boolean {
  const isValid = (node: Node): boolean => node.type.validContent(node.content) && node.children.every(isValid)
  return block.type.isInGroup('block') && isValid(block)
}
