import { toRaw } from 'vue'
import type { TabType } from '@/shared/constants'
import { isRecord } from '@/shared/isRecord'
import type { Tab, TabGroup } from '@/shared/records'
import { asLeftAt } from './asLeftAt'

/** What is taken from a saved tab; everything else is made anew. */
type SavedTab = Partial<Tab> & { entityId: string; type: TabType }
type SavedGroup = Omit<TabGroup, 'tabs'> & {
  tabs: SavedTab[]
  /** Whether it was the window's active group. */
  isActive?: boolean
}

/** Groups as they are saved: their tabs in the order in which the strip shows them. */
export function toSavedLayout(groups: readonly TabGroup[], activeGroupId: string | null): TabGroup[] {
  return groups.map(group => ({
    ...group,
    groupData: plainCopy(group.groupData),
    isActive: group.id === activeGroupId,
    tabs: (group.tabs ?? []).toSorted((a, b) => a.order - b.order).map(savedTab),
  }))
}

function savedTab(tab: Tab): Tab {
  return { ...tab, defaultData: {}, data: plainCopy(tab.data) }
}

/** A layout may come from another version of the application; what is no tab is left out, and then empty groups. */
export function readSavedLayout(stored: unknown): SavedGroup[] {
  if (!isRecord(stored) || !Array.isArray(stored.tabGroups)) return []
  const savedAt = new Date(typeof stored.updatedAt === 'string' ? stored.updatedAt : NaN)
  return stored.tabGroups.filter(isRecord).flatMap(group => {
    const tabs = Array.isArray(group.tabs) ? group.tabs.filter(isSavedTab) : []
    const asLeft = tabs.map(tab => asLeftAt(savedAt, tab))
    return tabs.length > 0 ? [readGroup(group, asLeft)] : []
  })
}

function readGroup(group: Record<string, unknown>, tabs: SavedTab[]): SavedGroup {
  return {
    id: typeof group.id === 'string' ? group.id : crypto.randomUUID(),
    order: typeof group.order === 'number' ? group.order : 0,
    width: typeof group.width === 'number' && group.width > 0 ? group.width : 100,
    activeTab: typeof group.activeTab === 'string' ? group.activeTab : null,
    groupData: isRecord(group.groupData) ? (group.groupData as TabGroup['groupData']) : {},
    isActive: group.isActive === true,
    tabs,
  }
}

function isSavedTab(tab: unknown): tab is SavedTab {
  return isRecord(tab) && typeof tab.entityId === 'string' && typeof tab.type === 'string'
}

/** Kinds of tabs may keep reactive values in their data, and those can't be posted to a worker. */
function plainCopy<Value>(value: Value): Value {
  const raw = toRaw(value)
  if (Array.isArray(raw)) return raw.map(plainCopy) as Value
  const isPlainObject = isRecord(raw) && Object.getPrototypeOf(raw) === Object.prototype
  if (!isPlainObject) return raw
  return Object.fromEntries(Object.entries(raw).map(([key, field]) => [key, plainCopy(field)])) as Value
}
