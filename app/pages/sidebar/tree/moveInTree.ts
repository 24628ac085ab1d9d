import type { AppServices } from '@/services'
import { useDocumentStore, useFolderStore, useSidebarStore, type SidebarNode } from '@/store'
import { keepTextFromUndo } from '@/ui/focus/undoInOwnField'
import type { TreeDrop } from './findDrop'
import { orderDropped } from './orderDropped'

/** Puts a page or a folder where it was dropped. */
export async function moveInTree(
  services: AppServices,
  dropped: Pick<SidebarNode, 'id' | 'type'>,
  { row, place }: TreeDrop,
): Promise<void> {
  const parentId = place === 'inside' ? row.node.id : row.node.parentId
  const siblings = useSidebarStore()
    .layerByParentId(parentId)
    .filter(({ id }) => id !== dropped.id)
  const target = siblings.findIndex(({ id }) => id === row.node.id)
  const index = place === 'inside' ? siblings.length : target + (place === 'after' ? 1 : 0)

  const settled = siblings.map(({ id, type }) => ({ id, order: storedOrder(id, type) }))
  const types = new Map([dropped, ...siblings].map(({ id, type }) => [id, type]))
  const changes = orderDropped(settled, dropped.id, index).map(({ id, order }) =>
    storePlace({ id, type: types.get(id)!, order, ...(id === dropped.id && { parentId }) }),
  )
  if (place === 'inside') changes.push(services.entities.folder.toggleExpanded(row.node.id, true))
  await Promise.all(changes)
}

interface Place {
  id: string
  type: SidebarNode['type']
  order: number
  /** Left out if the entry stays in its folder. */
  parentId?: string | null
}

/** To move a page is not to work on it: its time of change stays. */
export function storePlace({ id, type, order, parentId }: Place): Promise<void> {
  keepTextFromUndo()
  if (type === 'folder') return useFolderStore().update({ id, order, ...(parentId !== undefined && { parentId }) })
  const projectId = parentId === undefined ? {} : { projectId: parentId }
  return useDocumentStore().update({ id, order, ...projectId, meta: { omitUpdate: true } })
}

/** The order as it is stored. The tree also gives one to entries that have none. */
function storedOrder(id: string, type: SidebarNode['type']): number | null | undefined {
  return type === 'folder' ? useFolderStore().byId(id)?.order : useDocumentStore().byId(id)?.order
}
