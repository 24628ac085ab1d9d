import { PageListEntityType } from '@/shared/constants'
import type { PageListRow, SectionId } from '@/entities/view/PageListRow'
import { rowAt } from '@/entities/view/placedRows'

export interface ListDrop {
  /** The row in front of which the page would land; null for a section as a whole. */
  target: { row: PageListRow; index: number } | null
  sectionId: SectionId
  /** Where that is, in pixels from the top of the list. */
  y: number
}

const { HEADER, SECTION_HEADER, PAGE, PAGE_ADDER } = PageListEntityType

/** Where a page would land when it is let go at a height; null where it can't go, or lies already. */
export function findListDrop(rows: readonly PageListRow[], y: number, draggedId: string): ListDrop | null {
  const index = rowAt(rows, y)
  const row = rows[index]
  if (!row || row.type === HEADER) return null
  if (row.type === SECTION_HEADER) return { target: null, sectionId: row.id, y: row.y + row.height }

  const isUpperHalf = row.type === PAGE && y < row.y + row.height / 2
  const next = isUpperHalf || row.type === PAGE_ADDER ? index : placeAfter(rows, index)
  const target = rows[next]
  const dragged = rows.findIndex(({ type, id }) => type === PAGE && id === draggedId)
  if (dragged >= 0 && (next === dragged || next === placeAfter(rows, dragged))) return null
  return target ? { target: { row: target, index: next }, sectionId: target.groupId ?? null, y: target.y } : null
}

/** The next place at which a page can stand. The tasks that are listed below a page stay with it. */
function placeAfter(rows: readonly PageListRow[], index: number): number {
  return rows.findIndex(({ type }, position) => position > index && (type === PAGE || type === PAGE_ADDER))
}
