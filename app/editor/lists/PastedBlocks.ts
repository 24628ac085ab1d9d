import { Extension } from '@tiptap/core'
import { Slice, type Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { insertPictures, isPicture, makeRoomForText } from '../embeds/image/insertPictures'
import { caretBehind } from '../embeds/insertBlocks'
import { asPasted, ownCopy } from '../paste/pasting'
import { standsApart } from '../paste/standsApart'
import { staysBeforeWords } from '../paste/staysBesideWords'
import { fitsIntoList } from './fitsIntoList'
import { isInList } from './insertBesideList'

/**
 * Pastes blocks that cannot be in a list, such as a table, between two items. The engine would split the list and add
 * empty items. Elsewhere it would join lists and code with the words beside them, and what is typed behind a picture with
 * those below.
 */
export const PastedBlocks = Extension.create({
  name: 'pastedBlocks',
  // Comes after the extensions that paste a certain kind of block.
  priority: 2,
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('pastedBlocks'), props: { handlePaste } })],
})

function handlePaste(view: EditorView, { clipboardData }: ClipboardEvent, slice: Slice): boolean {
  const { state, dispatch } = view
  const { selection, tr } = state
  const blocks = slice.content.content
  if (!isInList(selection.$from) && !blocks.every(isPicture))
    return pasteApart(view, clipboardData?.getData('text/html') ?? '', slice)
  if (fitsIntoList(blocks) || !blocks.every(isWhole)) return false
  insertPictures(tr, blocks)
  dispatch(asPasted(tr))
  return true
}

/** Lists, quotes, code and pictures from elsewhere stay blocks. What was copied here can be a part of one. */
function pasteApart({ state, dispatch }: EditorView, html: string, { content, openStart, openEnd }: Slice): boolean {
  const [isFirst, isLast] = [content.firstChild, content.lastChild].map(standsApart)
  if (!(isFirst || isLast) || html.includes(ownCopy) || state.selection.$from.parent.type.spec.code) return false
  const tr = state.tr.replaceSelection(new Slice(content, isFirst ? 0 : openStart, isLast ? 0 : openEnd))
  if (isLast && !staysBeforeWords(state.selection)) {
    caretBehind(tr, content.lastChild!)
    makeRoomForText(tr)
  }
  dispatch(asPasted(tr))
  return true
}

/** Whether the block is complete. A copied selection can begin in the middle of a table or item. */
function isWhole(block: Node): boolean {
  const isValid = (node: Node): boolean => node.type.validContent(node.content) && node.children.every(isValid)
  return block.type.isInGroup('block') && isValid(block)
}
