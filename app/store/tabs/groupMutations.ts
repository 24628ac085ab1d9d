import type { Tab, TabGroup } from '@/shared/records'
import type { GroupRecord, TabsState } from './tabsState'
import type { TabsGetters } from './tabsGetters'

export type GroupChange = Partial<GroupRecord> & { id: string; tabs?: Tab[] }
export type GroupMutations = ReturnType<typeof createGroupMutations>

/** The changes of groups. Each leaves a group either with a tab that it shows or gone. */
export function createGroupMutations(state: TabsState, getters: TabsGetters) {
  const { groups, tabsInGroup, listGroups, activeTabGroupId, activeTabId } = state

  function putGroup(group: GroupRecord): void {
    groups.set(group.id, Object.freeze({ ...group }))
    if (!listGroups.value.includes(group.id)) listGroups.value = [...listGroups.value, group.id]
  }

  function addGroup({ tabs: _, ...group }: TabGroup): void {
    putGroup(group)
    tabsInGroup.set(group.id, [])
  }

  function updateGroup({ id, tabs, ...fields }: GroupChange): void {
    const group = groups.get(id)
    if (!group) return
    if (tabs?.length === 0) return deleteGroup(id)
    if (tabs)
      tabsInGroup.set(
        id,
        tabs.map(tab => tab.id),
      )

    putGroup({ ...group, ...fields })
    showSomeTab(id)
  }

  /** A group that shows none of its tabs would be an empty column. */
  function showSomeTab(groupId: string): void {
    const group = groups.get(groupId)
    const tabs = tabsInGroup.get(groupId) ?? []
    const isValid = group?.activeTab && tabs.includes(group.activeTab)
    if (group && !isValid) putGroup({ ...group, activeTab: tabs[0] ?? null })
  }

  function activateTabInGroup({ tabId, groupId }: { tabId: string; groupId: string }): void {
    const group = groups.get(groupId)
    if (group && group.activeTab !== tabId) putGroup({ ...group, activeTab: tabId })
  }

  function activateGroup(groupId: string): void {
    showSomeTab(groupId)
    activeTabGroupId.value = groupId
    activeTabId.value = groups.get(groupId)?.activeTab ?? null
  }

  /** The group to the left, or to the right of the first one. */
  function neighbourOf(groupId: string): TabGroup | null {
    const sorted = getters.sortedGroups.value
    const position = sorted.findIndex(group => group.id === groupId)
    const others = sorted.filter(group => group.id !== groupId)
    return others[Math.max(position - 1, 0)] ?? null
  }

  function deleteGroup(groupId: string): void {
    const neighbour = neighbourOf(groupId)
    if (neighbour) activateGroup(neighbour.id)
    else activeTabGroupId.value = null
    closeGroup(groupId)
  }

  /** The records of its tabs stay. */
  function closeGroup(group: string | { id: string }): void {
    const id = typeof group === 'string' ? group : group.id
    groups.delete(id)
    tabsInGroup.delete(id)
    listGroups.value = listGroups.value.filter(listed => listed !== id)
  }

  return {
    addGroup,
    updateGroup,
    deleteGroup,
    closeGroup,
    activateTabInGroup,
    activateGroup,
    setActiveTabId: (id: string | null) => void (activeTabId.value = id),
    setActiveTabGroupId: (id: string | null) => void (activeTabGroupId.value = id),
  }
}
