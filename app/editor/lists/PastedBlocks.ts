import { Extension } from '@tiptap/core'
import type { Node, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { insertBlocks } from '../embeds/insertBlocks'
import { fitsIntoList } from './fitsIntoList'
import { isInList } from './insertBesideList'

/**
 * Pastes blocks that cannot be in a list, such as a table, between two items. The engine would split the list and add
 * empty items.
 */
export const PastedBlocks = Extension.create({
  name: 'pastedBlocks',
  // Comes after the extensions that paste a certain kind of block.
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

/** Whether it is a single line of text, whatever block it was copied from. Then it is pasted as text. */
function isWords([block, ...others]: readonly Node[]): boolean {
  if (!block || others.length > 0) return false
  return block.isTextblock ? !block.textContent.includes('\n') : isWords(block.children)
}

/** Whether the block is complete. A copied selection can begin in the middle of a table or item. */
function isWhole(block: Node): boolean {
  const isValid = (node: Node): boolean => node.type.validContent(node.content) && node.children.every(isValid)
  return block.type.isInGroup('block') && isValid(block)
}
