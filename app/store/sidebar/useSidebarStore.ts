import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import type { Document, Folder, RecordStatus } from '@/shared/records'
import { lookup } from '../records/getters'

interface SidebarNodeBase {
  id: string
  parentId: string | null
  name: string
  status?: RecordStatus
  icon: string | null
  order: number
}
export interface SidebarPageNode extends SidebarNodeBase {
  type: 'document'
  /** What the page is clipped to, and the kind of it. */
  clip: { id: string; type: string } | null
}
export interface SidebarFolderNode extends SidebarNodeBase {
  type: 'folder'
  expanded: boolean
}
/** An entry of the sidebar's tree. */
export type SidebarNode = SidebarPageNode | SidebarFolderNode

/** The sidebar's tree, level by level, and what is dragged in it. */
export const useSidebarStore = defineStore('sidebar', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The tree is not there yet')
  }
  const draggedItem = shallowRef<SidebarNode | null>(null)
  const draggedPinItem = shallowRef<{ id: string } | null>(null)
  const draggedMenuItem = shallowRef<{ id: string } | null>(null)

  const layerByParentId = (parentId: string | null): SidebarNode[] => pending(parentId)
  const lastByParentId = (parentId: string | null): SidebarNode | null => layerByParentId(parentId).at(-1) ?? null

  const mutations = {
    draggedItem: (item: SidebarNode | null) => void (draggedItem.value = item),
    draggedPinItem: (item: { id: string } | null) => void (draggedPinItem.value = item),
    draggedMenuItem: (item: { id: string } | null) => void (draggedMenuItem.value = item),
    clearDraggedItems: () => {
      draggedItem.value = null
      draggedPinItem.value = null
      draggedMenuItem.value = null
    },
  }

  return {
    layerByParentId: lookup(layerByParentId),
    lastByParentId: lookup(lastByParentId),
    draggedItem,
    draggedPinItem,
    draggedMenuItem,
    mutations,
  }
})
export type { Document, Folder }
