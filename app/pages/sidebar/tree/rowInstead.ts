import type { TreeRow } from './treeRows'

/**
 * The row on which the keys go on when theirs has gone: its next sibling, else what stood above it. In a folder that was
 * closed, that is the folder.
 */
export function rowInstead(before: readonly TreeRow[], now: readonly TreeRow[], goneKey: string): TreeRow | undefined {
  const rows = new Map(now.map(row => [row.key, row]))
  const index = before.findIndex(({ key }) => key === goneKey)
  const parentId = before[index]?.path.at(-1)
  const next = before.slice(index + 1).find(({ key, path }) => path.at(-1) === parentId && rows.has(key))
  const above = before.slice(0, Math.max(index, 0)).findLast(({ key }) => rows.has(key))
  return rows.get((next ?? above)?.key ?? '')
}
