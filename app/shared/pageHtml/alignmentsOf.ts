import type { Node } from '@tiptap/pm/model'
import { TableMap } from '@tiptap/pm/tables'

/**
 * How the columns of a table are aligned: as its second row or, where that says nothing, as the first. Spreadsheets align
 * the numbers, and not the name above them.
 */
export function alignmentsOf(table: Node): (string | null)[] {
  const { map, width } = TableMap.get(table)
  const alignmentAt = (place: number) => table.nodeAt(place)!.attrs.align as string | null
  return map.slice(0, width).map((name, column) => alignmentAt(map[width + column] ?? name) ?? alignmentAt(name))
}
