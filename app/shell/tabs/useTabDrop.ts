import {
  computed,
  inject,
  onBeforeUnmount,
  onMounted,
  provide,
  shallowRef,
  type InjectionKey,
  type ShallowRef,
} from 'vue'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import type { Tab, TabGroup } from '@/shared/records'
import { useSidebarStore, useTabsStore } from '@/store'

export type DropSide = 'left' | 'center' | 'right'
interface DropZone {
  groupId: string
  side: DropSide
}
interface SidebarItem {
  id: string
  type: string
}

const zoneKey: InjectionKey<ShallowRef<DropZone | null>> = Symbol('dropZone')

/** The part of a group under the pointer, while something is dragged over the tabs. One for the whole window. */
export function useDropZone(): ShallowRef<DropZone | null> {
  return inject(zoneKey, () => shallowRef(null), true)
}

/** Dropping tabs and entries of the sidebar onto the groups. */
export function useTabDrop() {
  const { tabs, tracking } = useServices()
  const store = useTabsStore()
  const sidebar = useSidebarStore()
  const zone = shallowRef<DropZone | null>(null)
  provide(zoneKey, zone)

  const sidebarItem = computed<SidebarItem | null>(() => {
    const item = sidebar.draggedEntry
    return item && 'type' in item && typeof item.type === 'string' ? { id: item.id, type: item.type } : null
  })
  const isDragging = computed(() => store.draggingInfo !== null || sidebarItem.value !== null)

  function takeZone(): { group: TabGroup; side: DropSide } | null {
    const group = store.groupById(zone.value?.groupId)
    const side = zone.value?.side
    zone.value = null
    return group && side ? { group, side } : null
  }

  /** Answers whether the tab was dropped onto a group. Otherwise it stays in one of the strips. */
  function dropTab(tab: Tab, origin: TabGroup): boolean {
    const target = takeZone()
    if (!target) return false
    void place(tab, target.group, target.side, origin)
    if (target.side === 'right') trackDrop('Split', tracking.resolveSourceFromTab(tab))
    if (target.side === 'center') trackDrop('Open In New Tab')
    return true
  }

  function dropSidebarItem(): void {
    const item = sidebarItem.value
    const target = item && takeZone()
    if (!target) return
    const tab = tabs.createNewTabObject(item.id, tabTypeOf(item))
    void place(tab, target.group, target.side)
    if (target.side !== 'center') trackDrop('Split')
  }

  function trackDrop(action: 'Split' | 'Open In New Tab', sourceMeta?: string | null): void {
    tracking.trackEventV2('Tabs', { action, source: 'Drag & Drop', sourceMeta })
  }

  async function place(
    tab: Parameters<typeof tabs.splitCenter>[0],
    group: TabGroup,
    side: DropSide,
    origin?: TabGroup,
  ) {
    if (side === 'left') await tabs.splitLeft(tab, group, origin)
    else if (side === 'right') await tabs.splitRight(tab, group, origin)
    else await tabs.splitCenter(tab, group, origin)
  }

  // This event comes first on a release. After it, whoever has started the drag clears the dragged entry.
  onMounted(() => window.addEventListener('pointerup', dropSidebarItem, { capture: true }))
  onBeforeUnmount(() => window.removeEventListener('pointerup', dropSidebarItem, { capture: true }))

  return { isDragging, dropTab }
}

function tabTypeOf({ type }: SidebarItem): TabType {
  if (type === 'folder') return TabType.PROJECT
  return Object.values(TabType).find(known => known === type) ?? TabType.DOCUMENT
}
