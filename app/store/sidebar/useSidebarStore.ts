import { defineStore } from 'pinia'
import { computed, markRaw, shallowRef } from 'vue'
import { SidebarHideType } from '@/shared/constants'
import { compareNames } from '@/shared/names/compareNames'
import { isFolderRecord } from '@/shared/recordKinds'
import type { Document, Folder, RecordStatus } from '@/shared/records'
import { useDocumentStore } from '../document/useDocumentStore'
import { useFolderStore } from '../folder/useFolderStore'
import { lookup } from '../records/getters'
import { useVaultSettingsStore } from '../vaultSettings/useVaultSettingsStore'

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

/** An entry that is being dragged, and where the pointer took hold of it. */
export interface DraggedEntry {
  id: string
  name?: string
  type?: string
  icon?: string | null
  clip?: SidebarPageNode['clip']
  /** Depth in the tree. */
  level?: number
  offsetX?: number
  offsetY?: number
  /** What the entry is about: a view's id, for example. */
  data?: Record<string, unknown>
}

/** The window's event that asks the tree to rename an entry, by id: a folder that was just made has no name. */
export const RENAME_ENTRY = 'sidebar:rename'

const ORDER_STEP = 500

/** The sidebar's tree, level by level, and what is dragged in it. */
export const useSidebarStore = defineStore('sidebar', () => {
  const draggedItem = shallowRef<(SidebarNode & DraggedEntry) | null>(null)
  const draggedPinItem = shallowRef<DraggedEntry | null>(null)
  const draggedMenuItem = shallowRef<DraggedEntry | null>(null)
  const draggedEntry = computed(() => draggedItem.value ?? draggedPinItem.value ?? draggedMenuItem.value)

  function layerByParentId(parentId: string | null): SidebarNode[] {
    const { hideTypes } = useVaultSettingsStore().sidebarOptions
    const pages = useDocumentStore().treePagesByFolderId(parentId).filter(isShown(hideTypes)).map(toPageNode)
    const folders = foldersOf(parentId).filter(isFolderRecord).map(toFolderNode(parentId))
    return [...pages, ...folders]
      .map((node, position) => (node.order ? node : { ...node, order: position * ORDER_STEP }))
      .sort((a, b) => a.order - b.order || compareNames(a.name, b.name))
  }

  /**
   * The tree does not show projects. Folders inside a project stand at its top, where they can be opened and moved out.
   */
  function foldersOf(parentId: string | null): Folder[] {
    const { byParentId, projects } = useFolderStore()
    const inProjects = parentId === null ? projects.flatMap(({ id }) => byParentId(id)) : []
    return [...byParentId(parentId), ...inProjects]
  }

  function lastByParentId(parentId: string | null): SidebarNode | null {
    return layerByParentId(parentId).at(-1) ?? null
  }

  const mutations = markRaw({
    draggedItem: (item: (SidebarNode & DraggedEntry) | null) => void (draggedItem.value = item),
    draggedPinItem: (item: DraggedEntry | null) => void (draggedPinItem.value = item),
    draggedMenuItem: (item: DraggedEntry | null) => void (draggedMenuItem.value = item),
    clearDraggedItems: () => {
      draggedItem.value = null
      draggedPinItem.value = null
      draggedMenuItem.value = null
    },
  })

  return {
    layerByParentId: lookup(layerByParentId),
    lastByParentId: lookup(lastByParentId),
    /**
     * The order for a new last entry of a folder. Without an order, the entry would stand elsewhere after the next
     * start. Pages that are hidden or in the archive keep their places there.
     */
    nextOrder: lookup((parentId: string | null): number => {
      const orders = useDocumentStore()
        .byFolderId(parentId)
        .map(({ order }) => order ?? 0)
      return Math.max(lastByParentId(parentId)?.order ?? 0, ...orders) + ORDER_STEP
    }),
    draggedItem,
    draggedPinItem,
    draggedMenuItem,
    /** Whichever of the three is being dragged. */
    draggedEntry,
    mutations,
  }
})

function isShown(hideTypes: readonly SidebarHideType[]): (page: Document) => boolean {
  const hidden = new Set(hideTypes)
  return page =>
    !(page.pageStatus && hidden.has(SidebarHideType.STATUS)) &&
    !(page.start && hidden.has(SidebarHideType.DATE)) &&
    !(page.clip && hidden.has(SidebarHideType.CLIP))
}

function toPageNode({ id, projectId, title, status, icon, order, clip }: Document): SidebarNode {
  return {
    id,
    parentId: projectId ?? null,
    name: title,
    type: 'document',
    status,
    icon: icon ?? null,
    order: order ?? 0,
    clip: clip ? { id: clip, type: clip.split('/', 1)[0]! } : null,
  }
}

function toFolderNode(parentId: string | null) {
  return ({ id, name, status, icon, order, expanded }: Folder): SidebarNode => ({
    id,
    parentId,
    name,
    type: 'folder',
    status,
    icon: icon ?? null,
    order: order ?? 0,
    expanded: expanded ?? false,
  })
}
