import { computed, provide, watch } from 'vue'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import type { Document, TabData } from '@/shared/records'
import { useTabsStore } from '@/store'
import { TabInjectionKeys } from './injectionKeys'
import { pageOfTab } from './tabTitle'
import { useActiveTabKeys } from './useActiveTabKeys'

/** The properties of every component that fills a tab. */
export interface TabProps {
  id: string
  entityId?: string | null
  groupId: string
  /** In pixels. */
  width: number
  type: TabType
}

/** What a kind of tab may do on its own account. */
export interface TabHooks {
  /** Receives every change of the tab's data, and can keep some of it for the group. */
  updateGroupData?: (data: TabData) => void
  /** Called when the tab becomes the active one of the window, and the other one when it stops being that. */
  registerShortcuts?: () => void
  removeShortcuts?: () => void
  handleWidthChange?: (width: number) => void
  handleDocumentChange?: (page: Document | null) => void
}

/**
 * The base of all contents of tabs: hands the tab to everything inside it. The content reports "focus-tab" when it is
 * worked in, and "data-update" with keys to merge into the tab's data.
 */
export function useBaseTab(props: TabProps, hooks: TabHooks = {}) {
  const services = useServices()
  const store = useTabsStore()
  // A tab keeps its id for life; only what it shows can change.
  const { id, groupId } = props

  const isActive = computed(() => services.tabs.isActive({ id }, props.groupId))
  const tabWidth = computed(() => props.width)
  const tabData = computed<TabData>(() => {
    const tab = store.byId(id)
    return { ...tab?.defaultData, ...tab?.data }
  })
  const document = computed(() => (props.entityId ? pageOfTab(props.entityId) : null))
  const entityType = computed(() =>
    props.type === TabType.DOCUMENT ? pageType(props.entityId, document.value) : props.type,
  )

  function updateTabData(data: TabData): void {
    services.tabs.updateTabData(id, data)
    hooks.updateGroupData?.(data)
  }
  function setScrollPosition(position: number, key: string): void {
    services.tabs.scrollPositions.set(id, position, key)
  }
  function getScrollPosition(key: string): number | undefined {
    return services.tabs.scrollPositions.get(id, key)
  }

  provide(TabInjectionKeys.TAB_ID, id)
  provide(TabInjectionKeys.TAB_GROUP_ID, groupId)
  provide(TabInjectionKeys.ENTITY_ID, props.entityId ?? null)
  provide(TabInjectionKeys.ENTITY_TYPE, entityType)
  provide(TabInjectionKeys.IS_ACTIVE, isActive)
  provide(TabInjectionKeys.TAB_WIDTH, tabWidth)
  provide(TabInjectionKeys.TAB_DATA, tabData)
  provide(TabInjectionKeys.SET_SCROLL_POSITION, setScrollPosition)
  provide(TabInjectionKeys.GET_SCROLL_POSITION, getScrollPosition)
  provide(TabInjectionKeys.UPDATE_TAB_DATA, updateTabData)

  watch(tabWidth, width => hooks.handleWidthChange?.(width))
  watch(document, page => hooks.handleDocumentChange?.(page), { immediate: true })
  useActiveTabKeys(
    id,
    isActive,
    () => hooks.registerShortcuts?.(),
    () => hooks.removeShortcuts?.(),
  )

  return { isActive, entityType, tabWidth, tabData, document, updateTabData, setScrollPosition, getScrollPosition }
}

/** A clip is known by its item, whose id begins with the item's type. */
function pageType(entityId: string | null | undefined, page: Document | null): string {
  const itemId = page ? page.clip : entityId
  return typeof itemId === 'string' && itemId.includes('/') ? itemId.slice(0, itemId.indexOf('/')) : TabType.DOCUMENT
}
