import type { TabType } from '../constants'

/** A tab's own state; each kind of tab owns its keys. */
export type TabData = Record<string, unknown>

export interface Tab {
  id: string
  /** The page, view or folder shown; the word of the type for application tabs. */
  entityId: string
  type: TabType
  defaultData: TabData
  data: TabData
  /** Steps of 500; a tab put between two takes the middle, so it may be fractional. */
  order: number
}

/** A tab that no group has taken has no place in one. */
export type UnplacedTab = Omit<Tab, 'order'> & { order?: number }

export interface TabGroup {
  id: string
  order: number
  /** Percent of the tab area. */
  width: number
  activeTab: string | null
  /** What a kind of tab keeps for an entity in this group. */
  groupData: Record<string, Record<string, unknown>>
  /** Only in getter results and in the saved layout. */
  tabs?: Tab[]
}
