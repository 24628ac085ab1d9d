import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'

/**
 * Cells stay selected when their text is cut, as they do with Backspace, so that it can be pasted back. The engine puts
 * the caret into the last of them, and what is pasted there makes the table larger.
 */
export const CutCells = Extension.create({
  name: 'cutCells',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('cutCells'), appendTransaction: keepSelection })],
})

function keepSelection(
  transactions: readonly Transaction[],
  { selection }: EditorState,
  { tr }: EditorState,
): Transaction | null {
  const cut = transactions.find(transaction => transaction.getMeta('uiEvent') === 'cut')
  return cut && selection instanceof CellSelection ? tr.setSelection(selection.map(tr.doc, cut.mapping)) : null
}
