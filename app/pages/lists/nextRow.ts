import { PageListEntityType } from '@/shared/constants'
import type { PageListRow } from '@/entities/view/PageListRow'

/** The position to which the keys lead. If nothing is selected yet, they begin where they are. */
export function getNextViableIndex(
  rows: readonly PageListRow[],
  selectedKey: string,
  position: number,
  step: number,
  jumpsToSection = false,
): number {
  const last = rows.length - 1
  if (position === rows.length) return last
  const isSelected = rows.some(({ key }) => key === selectedKey)
  if (!isSelected && rows[position]?.isSelectable) return position
  if (position > last && rows[last]?.isSelectable) return last

  const from = rows[position]?.groupId
  for (let next = Math.min(position, last) + step; next >= 0 && next <= last; next += step) {
    const row = rows[next]!
    const isTarget = jumpsToSection
      ? row.type === PageListEntityType.SECTION_HEADER && row.groupId !== from
      : row.isSelectable
    if (isTarget) return next
  }
  return position
}
