import type { SidebarNode } from '@/store'
import { placeRows, type PlacedRow } from '@/entities/view/placedRows'

const TREE_ROW_HEIGHT = 28

/** An entry of the tree as it is seen: one line among all lines that are unfolded. */
export interface TreeRow extends PlacedRow {
  node: SidebarNode
  /** The ids of the folders around it, from the top. */
  path: readonly string[]
  /** 1 at the top. */
  level: number
  /** Among its siblings, from 1. */
  position: number
  siblings: number
}

/** Whether a page was made a moment ago. */
export const isNew = ({ status }: Pick<SidebarNode, 'status'>) => status === 'new' || status === 'creating'

export function treeRows(layerOf: (parentId: string | null) => readonly SidebarNode[]): TreeRow[] {
  const rows: TreeRow[] = []
  addLayer(null, [])
  return placeRows(rows)

  function addLayer(parentId: string | null, path: readonly string[]): void {
    const layer = layerOf(parentId)
    for (const [index, node] of layer.entries()) {
      rows.push({ ...toRow(node), path, level: path.length + 1, position: index + 1, siblings: layer.length })
      if (node.type === 'folder' && node.expanded) addLayer(node.id, [...path, node.id])
    }
  }
}

function toRow(node: SidebarNode) {
  return { key: node.id, node, height: TREE_ROW_HEIGHT, y: 0 }
}
