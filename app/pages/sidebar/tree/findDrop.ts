import { heightOf, rowAt } from '@/entities/view/placedRows'
import type { TreeRow } from './treeRows'

type DropPlace = 'before' | 'inside' | 'after'
export interface TreeDrop {
  row: TreeRow
  place: DropPlace
}

/** Where an entry would land when it is let go at a height; null where it can't go, or is already. */
export function findDrop(rows: readonly TreeRow[], y: number, draggedId: string): TreeDrop | null {
  if (rows.length === 0) return null
  const drop = y > heightOf(rows) ? endOf(rows) : dropOnRow(rows[rowAt(rows, y)]!, y)
  const { row, place } = drop
  const isItself = row.node.id === draggedId
  return isItself || row.path.includes(draggedId) || isInPlace(rows, row, place, draggedId) ? null : drop
}

/** Below the tree is the end of its top level. */
function endOf(rows: readonly TreeRow[]): TreeDrop {
  return { row: rows.findLast(row => row.level === 1)!, place: 'after' }
}

function dropOnRow(row: TreeRow, y: number): TreeDrop {
  const share = (y - row.y) / row.height
  if (row.node.type !== 'folder') return { row, place: share < 0.5 ? 'before' : 'after' }
  if (share < 0.25) return { row, place: 'before' }
  // Right below an unfolded folder is its first entry, which has a place before it.
  return { row, place: share > 0.75 && !row.node.expanded ? 'after' : 'inside' }
}

function isInPlace(rows: readonly TreeRow[], { path, position }: TreeRow, place: DropPlace, draggedId: string) {
  if (place === 'inside') return false
  const dragged = rows.find(row => row.node.id === draggedId)
  const isSibling = dragged && dragged.path.at(-1) === path.at(-1)
  return Boolean(isSibling) && dragged!.position === position + (place === 'before' ? -1 : 1)
}
