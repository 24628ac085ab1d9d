import { computed } from 'vue'
import type { Tab, TabGroup } from '@/shared/records'
import type { TabsState } from './tabsState'

export type TabsGetters = ReturnType<typeof createTabsGetters>

export function createTabsGetters(state: TabsState) {
  const byId = (id: string): Tab | null => state.tabs.get(id) ?? null
  const list = computed(() => state.listTabs.value.flatMap(id => byId(id) ?? []))

  const groupMap = computed(() => {
    const records = state.listGroups.value.flatMap(id => state.groups.get(id) ?? [])
    return new Map(records.map((group): [string, TabGroup] => [group.id, { ...group, tabs: groupTabs(group.id) }]))
  })
  const groups = computed(() => [...groupMap.value.values()])
  const sortedGroups = computed(() => groups.value.toSorted((a, b) => a.order - b.order))
  const groupById = (id: string | null | undefined): TabGroup | null => (id ? groupMap.value.get(id) : null) ?? null

  const groupIdsByTab = computed(() => {
    const pairs = [...state.tabsInGroup].flatMap(([groupId, tabs]) => tabs.map((id): [string, string] => [id, groupId]))
    return new Map(pairs)
  })
  const groupByTabId = (tabId: string): string | null => groupIdsByTab.value.get(tabId) ?? null

  /** In the order in which they were added; the strip shows them by `order`. */
  function groupTabs(groupId: string): Tab[] {
    return (state.tabsInGroup.get(groupId) ?? []).flatMap(id => byId(id) ?? [])
  }
  const sortedTabs = (groupId: string): Tab[] => groupTabs(groupId).toSorted((a, b) => a.order - b.order)
  const tabOfEntity = (groupId: string, entityId: string): Tab | null =>
    groupTabs(groupId).find(tab => tab.entityId === entityId) ?? null

  const activeGroup = computed(() => groupById(state.activeTabGroupId.value))
  const activeTab = computed(() => (state.activeTabId.value ? byId(state.activeTabId.value) : null))
  const singleTabOpen = computed(() => state.listTabs.value.length === 1)

  const historyAtIndex = (index: number) => state.history.value[index] ?? null
  const historyCanMoveBackward = computed(() => state.historyIndex.value > 0)
  const historyCanMoveForward = computed(() => state.historyIndex.value < state.history.value.length - 1)

  return {
    byId,
    list,
    groups,
    sortedGroups,
    groupById,
    groupByTabId,
    groupTabs,
    sortedTabs,
    tabOfEntity,
    activeGroup,
    activeTab,
    singleTabOpen,
    historyAtIndex,
    historyCanMoveBackward,
    historyCanMoveForward,
  }
}
