import { debounce } from 'lodash-es'
import { defineStore } from 'pinia'
import { computed, markRaw } from 'vue'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import type { Tab, TabData, TabGroup, UnplacedTab } from '@/shared/records'
import { lookup } from '../records/getters'
import { useKnownVaults } from '../vault/useKnownVaults'
import { useVaultConfigStore } from '../vaultConfig/useVaultConfigStore'
import { createGroupMutations, type GroupChange } from './groupMutations'
import { readSavedLayout, toSavedLayout } from './savedLayout'
import { createTabHistory } from './tabHistory'
import { createTabMutations } from './tabMutations'
import { createTabsGetters } from './tabsGetters'
import { createTabsState, type DraggingInfo } from './tabsState'

export interface OpenRequest {
  tab: UnplacedTab
  groupId?: string | null
  openInNewTab?: boolean
  shouldActivateTab?: boolean
}
export type NewGroup = Partial<TabGroup> & { order: number; shouldFocus?: boolean }
export interface SplitRequest {
  tab: UnplacedTab
  source?: TabGroup | null
  destination: TabGroup
}
export interface MoveRequest {
  tab: Tab
  source: TabGroup
  destination: TabGroup
  /** The position among the destination's tabs. */
  index: number
}

const SAVE_DELAY = 500

/** The open tabs in their groups. Screens open and close them through `services.tabs`, which can undo it. */
export const useTabsStore = defineStore('tabs', () => {
  const services = useServices()
  const state = createTabsState()
  const getters = createTabsGetters(state)
  const groupMutations = createGroupMutations(state, getters)
  const tabMutations = createTabMutations(state, getters, groupMutations)
  const history = createTabHistory(state)

  /**
   * The vault to which these tabs belong. While another one is being opened this is not yet the active vault, and a
   * layout that is saved then would go to the wrong one.
   */
  let layoutVaultId: string | null = null
  const activeVaultId = () => useKnownVaults().activeVaultId

  function storeLayout(): void {
    saveSoon.cancel()
    if (!layoutVaultId || layoutVaultId !== activeVaultId()) return
    useVaultConfigStore().updateTabGroups(toSavedLayout(getters.groups.value, state.activeTabGroupId.value))
  }
  const saveSoon = debounce(storeLayout, SAVE_DELAY)

  function clearState(): void {
    for (const map of [state.tabs, state.tabsInGroup, state.groups]) map.clear()
    state.listTabs.value = []
    state.listGroups.value = []
    state.activeTabId.value = null
    state.activeTabGroupId.value = null
    state.draggingInfo.value = null
  }

  /** The empty layout is never saved: the vault keeps the one it has. */
  function clear(): void {
    saveSoon.cancel()
    layoutVaultId = null
    clearState()
    history.restart()
  }

  /** What somebody has opened before the saved tabs came stays in front of them. */
  function initialize(tabSettings?: unknown): void {
    const early = layoutVaultId === null ? getters.activeTab.value : null
    if (!early) clear()
    layoutVaultId = activeVaultId()
    const restored = restoreGroups(tabSettings, early && getters.groupByTabId(early.id))
    services.tabs.scrollPositions.tabsAreBack()
    const shown = early ?? restored ?? openMyDay()
    activateTab(shown)
    history.restart({
      name: 'activateTab',
      shouldCallForward: true,
      tab: shown,
      forward: () => activateTab(shown),
    })
    storeLayout()
  }

  /** Answers the tab with which the window starts. The saved active group becomes one with `front`. */
  function restoreGroups(tabSettings: unknown, front: string | null): Tab | null {
    const early = front ? getters.sortedTabs(front) : []
    const layout = readSavedLayout(tabSettings)
    const active = layout.find(({ isActive }) => isActive) ?? layout[0]
    let shown: Tab | null = null
    for (const saved of layout) {
      const { tabs, isActive, ...group } = front && saved === active ? { ...saved, id: front } : saved
      if (group.id === front) groupMutations.updateGroup({ ...group, activeTab: getters.groupById(front)!.activeTab })
      else groupMutations.addGroup(group)
      for (const saved of tabs.filter(({ entityId }) => !getters.tabOfEntity(group.id, entityId))) {
        const made = services.tabs.createNewTabObject(saved.entityId, saved.type, saved.data)
        // Earlier versions have saved several tabs with the same order.
        const tab = { ...saved, ...made, order: undefined }
        if (saved.id) services.tabs.scrollPositions.bringBack(tab.id, saved.id)
        const shouldActivateTab = group.id !== front && saved.id === group.activeTab
        tabMutations.addTab({ tab, groupId: group.id, shouldActivateTab })
      }
      const shownInGroup = getters.byId(getters.groupById(group.id)?.activeTab ?? '')
      if (!shown || isActive) shown = shownInGroup
    }
    for (const tab of early)
      tabMutations.updateTabOrder({ tab, groupId: front!, index: getters.sortedTabs(front!).length })
    return shown
  }

  function openMyDay(): Tab {
    const myDay = services.tabs.createNewTabObject(TabType.MY_DAY, TabType.MY_DAY)
    const tab = { ...myDay, order: 0, data: { ...myDay.defaultData, ...myDay.data } }
    createGroup({ order: 0, tabs: [tab] })
    return tab
  }

  function createNewGroup({ id, order, width, groupData }: NewGroup): TabGroup {
    const group = {
      id: id ?? crypto.randomUUID(),
      order,
      width: width ?? 100,
      activeTab: null,
      groupData: groupData ?? {},
    }
    groupMutations.addGroup(group)
    return group
  }

  function createGroup(request: NewGroup): TabGroup {
    const { id } = createNewGroup(request)
    for (const tab of request.tabs ?? []) tabMutations.addTab({ tab, groupId: id })
    if (request.shouldFocus) groupMutations.activateGroup(id)
    storeLayout()
    return getters.groupById(id)!
  }

  function openTab({ tab, groupId, openInNewTab = false, shouldActivateTab }: OpenRequest): void {
    const group = getters.groupById(groupId) ?? getters.activeGroup.value
    if (!group) return openFirstTab(tab)

    const shown = getters.tabOfEntity(group.id, tab.entityId)
    if (shown) updateGroup({ id: group.id, activeTab: shown.id })
    else createTab({ tab, groupId: group.id, openInNewTab, shouldActivateTab })
  }

  function openFirstTab(tab: UnplacedTab): void {
    const group = getters.sortedGroups.value[0] ?? createNewGroup({ order: 0 })
    createTab({ tab, groupId: group.id, openInNewTab: true, shouldActivateTab: true })
    activateGroup(group)
  }

  function createTab({ tab, groupId, openInNewTab, shouldActivateTab }: OpenRequest): void {
    if (openInNewTab && groupId) tabMutations.addTab({ tab, groupId, shouldActivateTab })
    else tabMutations.replaceActiveTab({ tab, groupId })
    storeLayout()
  }

  /**
   * For steps of the history, which may name a tab that was closed since: its page was deleted, or another tab shows
   * that page.
   */
  function registerUnknown(tab: UnplacedTab): void {
    if (!getters.byId(tab.id)) tabMutations.registerTab(tab)
  }

  function split({ tab, source, destination }: SplitRequest): void {
    registerUnknown(tab)
    if (source) tabMutations.moveTab({ tab: { ...tab, order: tab.order ?? 0 }, source, destination })
    tabMutations.addTabToGroup({ tab, groupId: destination.id })
    tabMutations.activateTab(tab)
  }

  /** Undoes a split. If the tab was new in it, there is no group to which it could return, and it is closed. */
  function merge({ tab, source, destination }: { tab: Tab; source: TabGroup; destination?: TabGroup | null }): void {
    if (!destination) return tabMutations.close({ tab, groupId: source.id })

    if (!getters.groupById(destination.id)) createNewGroup(destination)
    registerUnknown(tab)
    tabMutations.moveTab({ tab, source, destination })
    tabMutations.updateTab({ tab: { id: tab.id, order: tab.order } })
    activateGroup(destination)
  }

  function move({ tab, source, destination, index }: MoveRequest): void {
    const isOnlyTab = getters.groupTabs(source.id).length === 1
    if (source.id === destination.id && isOnlyTab) return

    const wasActive = getters.groupById(source.id)?.activeTab === tab.id
    registerUnknown(tab)
    tabMutations.removeTabFromGroup({ tab, groupId: source.id })
    const shown = getters.tabOfEntity(destination.id, tab.entityId)
    if (shown) {
      tabMutations.forgetTab(tab.id)
      tabMutations.activateTab(shown)
    } else {
      const others = getters.sortedTabs(destination.id)
      tabMutations.updateTabOrder({ tab, groupId: destination.id, index })
      tabMutations.addTabToGroup({ tab, groupId: destination.id, before: others[index]?.id })
      if (wasActive || others.length === 0) tabMutations.activateTab(tab)
    }
    storeLayout()
  }

  function activateGroup(group?: { id?: string | null } | null): void {
    const target = getters.groupById(group?.id) ?? getters.activeGroup.value
    if (target) groupMutations.activateGroup(target.id)
    saveSoon()
  }

  function activateTab(tab: { id: string }): void {
    tabMutations.activateTab(tab)
    saveSoon()
  }

  function updateGroup(change: GroupChange): void {
    groupMutations.updateGroup(change)
    saveSoon()
  }

  function updateTabData(change: { tabId: string; data: TabData }): void {
    tabMutations.updateTabData(change)
    saveSoon()
  }

  /** Tabs of a page that has become one with another show that one. */
  function replaceEntity(entityId: string, byId: string): void {
    for (const tab of getters.list.value.filter(tab => tab.entityId === entityId)) {
      const groupId = getters.groupByTabId(tab.id)
      if (groupId && !getters.tabOfEntity(groupId, byId))
        tabMutations.updateTab({ tab: { id: tab.id, entityId: byId } })
    }
    saveSoon()
  }

  function close(target: { tab: { id: string }; groupId: string }): void {
    tabMutations.close(target)
    openNewTabWhenEmpty()
    storeLayout()
  }

  function closeGroup(group: { id: string }): void {
    for (const tab of getters.groupTabs(group.id)) tabMutations.close({ tab, groupId: group.id })
    openNewTabWhenEmpty()
    storeLayout()
  }

  function openNewTabWhenEmpty(): void {
    if (state.listGroups.value.length === 0)
      openTab({ tab: services.tabs.createNewTabObject(TabType.NEW, TabType.NEW) })
  }

  return {
    byId: lookup(getters.byId),
    list: getters.list,
    groups: getters.groups,
    sortedGroups: getters.sortedGroups,
    groupById: lookup(getters.groupById),
    groupByTabId: lookup(getters.groupByTabId),
    groupTabs: lookup(getters.groupTabs),
    byGroup: lookup(getters.groupTabs),
    tabsInGroup: lookup(getters.groupTabs),
    tabOfEntity: lookup(getters.tabOfEntity),
    activeGroup: getters.activeGroup,
    activeTab: getters.activeTab,
    activeTabGroupId: computed(() => state.activeTabGroupId.value),
    activeTabId: computed(() => state.activeTabId.value),
    singleTabOpen: getters.singleTabOpen,
    draggingInfo: computed(() => state.draggingInfo.value),
    historyIndex: computed(() => state.historyIndex.value),
    historyAtIndex: lookup(getters.historyAtIndex),
    historyCanMoveBackward: getters.historyCanMoveBackward,
    historyCanMoveForward: getters.historyCanMoveForward,

    initialize,
    clear,
    closeAll: clear,
    storeLayout,
    /** Saves the layout at once if a change of it is still waiting for its moment. */
    flushLayout: (): void => void saveSoon.flush(),
    openTab,
    createTab,
    createNewTab: (tab: UnplacedTab): void => tabMutations.registerTab(tab),
    createGroup,
    createNewGroup,
    split,
    merge,
    move,
    activateGroup,
    activateTab,
    updateGroup,
    updateTabData,
    replaceEntity,
    close,
    closeGroup,
    clearDraggingInfo: (): void => void (state.draggingInfo.value = null),
    historyBackward: history.backward,
    historyForward: history.forward,

    mutations: markRaw({
      ...groupMutations,
      ...tabMutations,
      clear: clearState,
      addToHistory: history.add,
      setHistoryIndex: (index: number): void => void (state.historyIndex.value = index),
      setDraggingInfo: (info: DraggingInfo): void => void (state.draggingInfo.value = info),
    }),
  }
})
