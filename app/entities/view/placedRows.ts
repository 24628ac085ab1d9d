/** A row of a list that knows its place, so that it can be drawn without being measured. */
export interface PlacedRow {
  /** Unique in its list. */
  key: string
  /** In pixels. */
  height: number
  /** Its top, from the top of the list. */
  y: number
}

/** Puts new rows one below the other. They are changed in place: there can be thousands. */
export function placeRows<Row extends PlacedRow>(rows: Row[]): Row[] {
  let y = 0
  for (const row of rows) {
    row.y = y
    y += row.height
  }
  return rows
}

export function heightOf(rows: readonly PlacedRow[]): number {
  const last = rows.at(-1)
  return last ? last.y + last.height : 0
}

/** The position of the row at a height; the last one for heights below all rows. */
export function rowAt(rows: readonly PlacedRow[], y: number): number {
  let first = 0
  let last = rows.length - 1
  while (first < last) {
    const middle = (first + last + 1) >> 1
    if (rows[middle]!.y <= y) first = middle
    else last = middle - 1
  }
  return first
}
