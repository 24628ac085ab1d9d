import type { Tab, TabData, UnplacedTab } from '@/shared/records'
import type { GroupMutations } from './groupMutations'
import type { TabsGetters } from './tabsGetters'
import type { TabsState } from './tabsState'

const ORDER_STEP = 500

export type TabChange = Partial<Tab> & { id: string }

/** The changes of tabs inside their groups. */
export function createTabMutations(state: TabsState, getters: TabsGetters, groupMutations: GroupMutations) {
  const { tabs, listTabs, tabsInGroup, groups, activeTabId } = state
  const { deleteGroup, activateTabInGroup, activateGroup } = groupMutations

  const idsInGroup = (groupId: string): readonly string[] => tabsInGroup.get(groupId) ?? []

  function putTab(tab: UnplacedTab): void {
    tabs.set(tab.id, Object.freeze({ ...tab, order: tab.order ?? 0 }))
  }

  /** Adds the tab without a group. Whoever calls this puts it into one next. */
  function registerTab(tab: UnplacedTab): void {
    putTab(tab)
    if (!listTabs.value.includes(tab.id)) listTabs.value = [...listTabs.value, tab.id]
  }

  function forgetTab(tabId: string): void {
    tabs.delete(tabId)
    listTabs.value = listTabs.value.filter(id => id !== tabId)
  }

  /** A new tab stands at the end. One that is brought back has its place already. */
  function addTab(addition: { tab: UnplacedTab; groupId: string; shouldActivateTab?: boolean }): void {
    const { tab, groupId, shouldActivateTab } = addition
    const group = groups.get(groupId)
    if (!group) return

    const ids = idsInGroup(groupId)
    const last = getters.sortedTabs(groupId).at(-1)
    registerTab({ ...tab, order: tab.order ?? orderBetween(last, undefined, ids.length) })
    tabsInGroup.set(groupId, [...ids, tab.id])
    const showsTab = group.activeTab && ids.includes(group.activeTab)
    if (shouldActivateTab || !showsTab) activateTabInGroup({ tabId: tab.id, groupId })
  }

  /**
   * Puts the tab into the group's list, before the given one or at the end. The strip sorts by `order`; this list
   * decides between tabs with the same one.
   */
  function addTabToGroup(addition: { tab: { id: string }; groupId: string; before?: string }): void {
    const { tab, groupId, before } = addition
    const ids = idsInGroup(groupId)
    if (ids.includes(tab.id)) return
    const position = before ? ids.indexOf(before) : ids.length
    tabsInGroup.set(groupId, ids.toSpliced(position, 0, tab.id))
  }

  function replaceActiveTab({ tab, groupId }: { tab: UnplacedTab; groupId?: string | null }): void {
    const group = getters.groupById(groupId) ?? getters.activeGroup.value
    if (!group) return

    const replaced = group.activeTab ? getters.byId(group.activeTab) : null
    tabsInGroup.set(group.id, replaceOrAppend(idsInGroup(group.id), replaced?.id, tab.id))
    listTabs.value = replaceOrAppend(listTabs.value, replaced?.id, tab.id)
    if (replaced) tabs.delete(replaced.id)
    putTab({ ...tab, order: replaced?.order ?? tab.order })
    activateTabInGroup({ tabId: tab.id, groupId: group.id })
    activeTabId.value = tab.id
  }

  function updateTab({ tab }: { tab: TabChange }): void {
    const known = getters.byId(tab.id)
    if (known && getters.groupByTabId(tab.id)) putTab({ ...known, ...tab, data: { ...known.data, ...tab.data } })
  }

  function updateTabData({ tabId, data }: { tabId: string; data: TabData }): void {
    const tab = getters.byId(tabId)
    if (!tab) return
    const options = { ...(tab.data.options as object | undefined), ...(data.options as object | undefined) }
    putTab({ ...tab, data: { ...tab.data, ...data, options } })
  }

  /** Gives the tab the order that places it before the one now at `index`. */
  function updateTabOrder({ tab, groupId, index }: { tab: { id: string }; groupId: string; index: number }): void {
    const known = getters.byId(tab.id)
    if (!known) return
    const sorted = getters.sortedTabs(groupId)
    putTab({ ...known, order: orderBetween(sorted[index - 1], sorted[index], sorted.length) })
  }

  function close({ tab, groupId }: { tab: { id: string }; groupId: string }): void {
    const group = groups.get(groupId)
    const ids = tabsInGroup.get(groupId)
    if (!group || !ids?.includes(tab.id)) return

    const isOnlyTab = ids.length === 1
    if (isOnlyTab) deleteGroup(groupId)
    else {
      if (group.activeTab === tab.id) showNeighbour(groupId, tab.id)
      tabsInGroup.set(
        groupId,
        ids.filter(id => id !== tab.id),
      )
    }
    forgetTab(tab.id)
    if (activeTabId.value === tab.id) activeTabId.value = null
  }

  /** The tab before it in the strip, or behind the first one. */
  function neighbourOf(tabId: string, groupId: string): Tab | undefined {
    const sorted = getters.sortedTabs(groupId)
    const position = sorted.findIndex(({ id }) => id === tabId)
    return sorted[position - 1] ?? sorted[position + 1]
  }

  function showNeighbour(groupId: string, closingTabId: string): void {
    const neighbour = neighbourOf(closingTabId, groupId)
    if (!neighbour) return
    activateTabInGroup({ tabId: neighbour.id, groupId })
    if (activeTabId.value === closingTabId) activeTabId.value = neighbour.id
  }

  /** Takes a tab out of its group on the way to another one. */
  function removeTabFromGroup({ tab, groupId }: { tab: { id: string }; groupId: string }): void {
    if (groups.get(groupId)?.activeTab === tab.id) {
      const neighbour = neighbourOf(tab.id, groupId)
      if (!neighbour) return deleteGroup(groupId)
      activateTabInGroup({ tabId: neighbour.id, groupId })
    }
    tabsInGroup.set(
      groupId,
      idsInGroup(groupId).filter(id => id !== tab.id),
    )
  }

  function moveTab({
    tab,
    source,
    destination,
  }: {
    tab: Tab
    source: { id: string }
    destination: { id: string }
  }): void {
    const wasActive = groups.get(source.id)?.activeTab === tab.id
    const shown = getters.tabOfEntity(destination.id, tab.entityId)
    if (shown && shown.id !== tab.id) {
      close({ tab, groupId: source.id })
      if (wasActive) activateTab(shown)
      return
    }

    removeTabFromGroup({ tab, groupId: source.id })
    addTabToGroup({ tab, groupId: destination.id })
    if (wasActive) activateTab(tab)
  }

  function activateTab(tab: { id: string }): void {
    const groupId = getters.groupByTabId(tab.id)
    if (!groupId) return
    activateTabInGroup({ tabId: tab.id, groupId })
    activateGroup(groupId)
  }

  return {
    registerTab,
    addTab,
    addTabToGroup,
    replaceActiveTab,
    updateTab,
    updateTabData,
    updateTabOrder,
    close,
    removeTabFromGroup,
    moveTab,
    activateTab,
    forgetTab,
  }
}

function replaceOrAppend(ids: readonly string[], replaced: string | undefined, id: string): readonly string[] {
  return replaced && ids.includes(replaced) ? ids.map(known => (known === replaced ? id : known)) : [...ids, id]
}

function orderBetween(previous: Tab | undefined, next: Tab | undefined, count: number): number {
  if (previous && next) return (previous.order + next.order) / 2
  if (previous) return previous.order + ORDER_STEP
  return next ? next.order - ORDER_STEP : count * ORDER_STEP
}
