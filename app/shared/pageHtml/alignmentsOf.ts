import type { Node } from '@tiptap/pm/model'
import { TableMap } from '@tiptap/pm/tables'

/**
 * How the columns of a table are aligned: as most of their cells that have words. Of as many, those count that are aligned,
 * and then the lower ones: spreadsheets align the numbers, and not the names above them.
 */
export function alignmentsOf(table: Node): (string | null)[] {
  const { map, width } = TableMap.get(table)
  // `nodeAt` would look for each cell from the table's first row on.
  const cells = new Map<number, Node>()
  table.forEach((row, top) => row.forEach((cell, left) => cells.set(top + 1 + left, cell)))
  const sideOf = (place: number) => (cells.get(place)?.attrs.align ?? null) as string | null

  return map.slice(0, width).map((first, column) => {
    const counts = new Map<string | null, number>()
    for (let at = map.length - width + column; at >= 0; at -= width) {
      const side = sideOf(map[at]!)
      if (cells.get(map[at]!)?.textContent) counts.set(side, (counts.get(side) ?? (side ? 0.5 : 0)) + 1)
    }
    const [most] = [...counts].sort(([, one], [, other]) => other - one)
    return most ? most[0] : sideOf(first)
  })
}
