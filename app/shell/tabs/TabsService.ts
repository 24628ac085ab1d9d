import type { Tab, TabData, TabGroup } from '@/shared/records'
import type { TabType } from '@/shared/constants'
import type { AppServices } from '@/services'
import type { TabHistoryEntry } from '@/store/tabs/TabHistoryEntry'

declare module '@/services' {
  interface AppServices {
    tabs: TabsService
  }
}

export interface OpenTabOptions {
  openInNewTab?: boolean
  shouldActivate?: boolean
}

/** The narrowest a tab may be drawn, in pixels. */
export const MIN_TAB_WIDTH = 320

export declare class TabsService {
  constructor(services: AppServices)

  /** A tab that is not open yet. */
  createNewTabObject(entityId: string, type: TabType, data?: TabData): Tab

  openTab(tab: Tab, groupId?: string | null, options?: OpenTabOptions): Promise<void>
  /** Alt splits to the right; the middle button, Cmd on a Mac and Ctrl elsewhere open a new tab. */
  openTabWithEvent(tab: Tab, event?: MouseEvent | KeyboardEvent | null, groupId?: string | null): Promise<void>
  splitRight(tab: Tab, target?: TabGroup | null, origin?: TabGroup | null): Promise<TabGroup | undefined>
  splitLeft(tab: Tab, target?: TabGroup | null, origin?: TabGroup | null): Promise<TabGroup | undefined>
  splitCenter(tab: Tab, group: TabGroup, origin?: TabGroup | null): Promise<void>

  activateTab(tab: Tab, groupId: string): Promise<void>
  _activateTab(tab: Tab, groupId: string): Promise<void>
  isActive(tab: Tab, groupId: string): boolean
  activeTab(): Tab | undefined
  focusNextGroup(): Promise<void>
  focusPreviousGroup(): Promise<void>

  closeTab(tab: Tab, groupId: string): Promise<void>
  closeTabsByFilter(predicate: (tab: Tab) => boolean): Promise<void>
  closeTabsByEntityId(entityId: string): Promise<void>
  closeOtherTabs(tab: Tab): Promise<void>
  closeGroup(group: TabGroup): Promise<void>

  setTabGroupWidth(groupId: string, width: number): void
  recalculateAllTabs(availableWidth?: number): Promise<void>

  getTabData(tabId: string): TabData | undefined
  updateTabData(tabId: string, data: TabData): void
  getGroupData(groupId: string, tab: Tab): Record<string, unknown>
  updateGroupData(groupId: string, entityId: string, data: Record<string, unknown>): void
  panelOpen(tabId: string): boolean

  addToHistory(entry: TabHistoryEntry): void
  historyBackward(): Promise<void>
  historyForward(): Promise<void>
}
