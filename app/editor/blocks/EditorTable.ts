import type { CommandProps } from '@tiptap/core'
import { isInTable, selectedRect } from '@tiptap/pm/tables'
import { Table } from '@/shared/pageHtml'
import { leavePastedBlock } from '../paste/leavePastedBlock'
import { insertRow } from './insertRow'
import { withTurnedColumns } from './withTurnedColumns'

/** A table whose new rows are like the ones that it has, and whose columns can stand from right to left. */
export const EditorTable = Table.extend({
  addCommands() {
    return {
      ...this.parent?.(),
      addRowBefore: () => props => insertRowAt('top', props),
      addRowAfter: () => props => insertRowAt('bottom', props),
    }
  },

  addProseMirrorPlugins() {
    return [...(this.parent?.() ?? []).map(withTurnedColumns), leavePastedBlock(this.type)]
  },
})

function insertRowAt(edge: 'top' | 'bottom', { state, tr, dispatch }: CommandProps): boolean {
  if (!isInTable(state)) return false
  const { tableStart, [edge]: row } = selectedRect(state)
  if (dispatch) insertRow(tr, tableStart, row)
  return true
}
