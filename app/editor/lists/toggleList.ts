import type { CommandProps } from '@tiptap/core'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { separateCodeLines } from '../embeds/code/codeCommands'
import { makeList, selectedLines, type ListName } from '../selection/convertToList'
import { liftOutOfLists } from './liftLines'

/** Makes one list of the selected lines, or turns it back into lines. The engine can only do this with one line. */
export function toggleList({ tr, commands, dispatch, chain }: CommandProps, name: ListName): boolean {
  const { $from, $to } = tr.selection
  if (dispatch && $from.parent.type.spec.code && $from.sameParent($to)) {
    separateCodeLines(tr)
    return chain()
      .command(props => toggleList(props, name))
      .run()
  }
  const lines = selectedLines(tr.selection)
  const isOneLine = $from.parent.isTextblock && $from.sameParent($to)
  if (!lines || isOneLine) return commands.toggleList(name, 'listItem')

  const isInList = lines.parent.firstChild?.type.name === 'listItem'
  const list = isInList || lines.blocks.length > 1 ? lines.parent : lines.blocks[0]!
  if (isInList && list.type.name !== name) return commands.toggleList(name, 'listItem')
  if (!dispatch) return true

  if (list.type.name === name) {
    select(tr, lines.start, lines.end)
    return liftOutOfLists(tr) || commands.liftListItem('listItem')
  }
  const { from, to } = makeList(tr, lines, name)
  select(tr, from, to)
  return true
}

function select(transaction: Transaction, from: number, to: number): void {
  transaction.setSelection(TextSelection.between(transaction.doc.resolve(from), transaction.doc.resolve(to)))
}
