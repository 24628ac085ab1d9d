import { ref, shallowReactive, shallowRef, type Ref, type ShallowRef } from 'vue'
import type { Tab, TabGroup } from '@/shared/records'
import type { TabHistoryEntry } from './TabHistoryEntry'

export type GroupRecord = Omit<TabGroup, 'tabs'>

/** A tab that is being dragged out of its group. */
export interface DraggingInfo {
  tab: Tab
  originGroup: TabGroup
}

/** Records are replaced, never changed, so that a layout can be posted to a worker as it is. */
export interface TabsState {
  tabs: Map<string, Tab>
  /** In the order of opening. */
  listTabs: ShallowRef<readonly string[]>
  tabsInGroup: Map<string, readonly string[]>
  groups: Map<string, GroupRecord>
  listGroups: ShallowRef<readonly string[]>
  activeTabGroupId: Ref<string | null>
  activeTabId: Ref<string | null>
  history: ShallowRef<readonly TabHistoryEntry[]>
  historyIndex: Ref<number>
  draggingInfo: ShallowRef<DraggingInfo | null>
}

export function createTabsState(): TabsState {
  return {
    tabs: shallowReactive(new Map()),
    listTabs: shallowRef([]),
    tabsInGroup: shallowReactive(new Map()),
    groups: shallowReactive(new Map()),
    listGroups: shallowRef([]),
    activeTabGroupId: ref(null),
    activeTabId: ref(null),
    history: shallowRef([]),
    historyIndex: ref(-1),
    draggingInfo: shallowRef(null),
  }
}
