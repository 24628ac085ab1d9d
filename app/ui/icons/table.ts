import { h } from 'vue'
import * as set from 'lucide'
import { common, icon, lines, type Icon } from './icon'

/** These grow with the text around them. */
function tableIcon(drawing: Parameters<typeof icon>[0]): Icon {
  const drawn = icon(drawing, { grid: 24 })
  return () => h(drawn, { width: '1em', height: '1em' })
}

const row = { top: 'M4 3h16v7H4z', bottom: 'M4 14h16v7H4z' }
const column = { left: 'M3 4h7v16H3z', right: 'M14 4h7v16h-7z' }

export const TableColumnPlusAfter = tableIcon(lines(column.left, 'M14 12h7', 'M17.5 8.5v7'))
export const TableColumnPlusBefore = tableIcon(lines(column.right, 'M3 12h7', 'M6.5 8.5v7'))
export const TableColumnRemove = tableIcon(lines(column.left, 'm14.5 9.5 5 5', 'm19.5 9.5-5 5'))
export const TableRowPlusAfter = tableIcon(lines(row.top, 'M12 14v7', 'M8.5 17.5h7'))
export const TableRowPlusBefore = tableIcon(lines(row.bottom, 'M12 3v7', 'M8.5 6.5h7'))
export const TableRowRemove = tableIcon(lines(row.top, 'm9.5 15 5 5', 'm14.5 15-5 5'))
export const TableMergeCells = tableIcon(common(set.TableCellsMerge))
export const TableSplitCell = tableIcon(common(set.TableCellsSplit))
export const TableDeleteIcon = tableIcon(common(set.Grid2x2X))
