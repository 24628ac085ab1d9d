import { isEqual } from 'lodash-es'

/** Of the items found, those that are new, or differ from the stored ones in a field that they have. */
export function changedItems<Row extends { id: string }>(found: readonly Row[], stored: readonly Row[]): Row[] {
  const storedById = new Map(stored.map(row => [row.id, row]))
  return found.filter(row => {
    const before = storedById.get(row.id)
    const fields = Object.keys(row).filter(field => field !== 'createdAt' && field !== 'updatedAt') as (keyof Row)[]
    return !before || fields.some(field => !isEqual(row[field] ?? null, before[field] ?? null))
  })
}
