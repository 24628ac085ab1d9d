import { isEqual } from 'lodash-es'
import { nextTick } from 'vue'
import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import type { Tab, TabData, TabGroup, UnplacedTab } from '@/shared/records'
import { useDocumentStore, useFolderStore, useTabsStore, useViewStore } from '@/store'
import { holdFocus } from '@/ui/focus/writing'
import { ScrollPositions } from './scrollPositions'
import { createTabActivity } from './tabActivity'
import { tabDefaults } from './tabDefaults'
import { pageOfTab } from './tabTitle'

type Side = 'left' | 'right'
type GroupPlace = Pick<TabGroup, 'order' | 'width'> & { id?: string }

const GROUP_ORDER_STEP = 500
const JIRA = 'jira'

/** What can be done with tabs, unrecorded: the steps of the tab history are made of these. */
export class TabOperations {
  readonly scrollPositions = new ScrollPositions()
  protected readonly activity

  constructor(protected readonly services: AppServices) {
    this.activity = createTabActivity(services)
  }

  protected get store() {
    return useTabsStore()
  }

  /** A tab that is not open yet. */
  createNewTabObject(entityId: string, type: TabType, data: TabData = {}): UnplacedTab {
    const id = crypto.randomUUID()
    return { id, entityId, type, defaultData: tabDefaults({ id, entityId, type }, this.services), data }
  }

  async _openTab(
    wanted: UnplacedTab,
    groupId?: string | null,
    openInNewTab = false,
    shouldActivate?: boolean,
  ): Promise<void> {
    this.activity.ping('_openTab')
    // A step back can lead to a page that was deleted since. Its tab would make it anew, so an empty one comes instead.
    const tab = this.isGone(wanted)
      ? { ...this.createNewTabObject(crypto.randomUUID(), TabType.NEW), id: wanted.id }
      : wanted
    const group = this.store.groupById(groupId) ?? this.store.activeGroup
    const shouldActivateTab = shouldActivate ?? (tab.type === TabType.NEW && openInNewTab)
    const filled = withDefaults(tab, group ? this.getGroupData(group.id, tab) : {})
    this.store.openTab({ tab: filled, groupId, openInNewTab, shouldActivateTab })
    this.store.activateGroup({ id: groupId })
    this.activity.shown(tab)
    return Promise.resolve()
  }

  private isGone({ type, entityId }: UnplacedTab): boolean {
    const { entities } = this.services
    if (type === TabType.DOCUMENT) return useDocumentStore().wasDeleted(entityId)
    if (type === TabType.PROJECT) return useFolderStore().isLoaded && !entities.folder.byId(entityId)
    return type === TabType.VIEW && useViewStore().isLoaded && !entities.view.getViewById(entityId)
  }

  /** Closes tabs whose pages are gone: deleted while the vault was closed, or kept in its layout by mistake. */
  async closeTabsOfGone(): Promise<void> {
    // A tab for a page that was never stored makes it anew.
    const stored = this.store.list.filter(({ type, data }) => type === TabType.DOCUMENT && !data.isNew)
    const isCertain = await useDocumentStore().fetchEarly(stored.map(({ entityId }) => entityId))
    const hasLostPage = (tab: Tab) => isCertain && stored.includes(tab) && !pageOfTab(tab.entityId)
    await this.closeTabsByFilter(tab => this.isGone(tab) || hasLostPage(tab))
  }

  _activateTab(tab: Tab, groupId: string): Promise<void> {
    const isOpen = this.store.groupByTabId(tab.id) === groupId
    if (isOpen && !this.isActive(tab, groupId)) {
      this.activity.ping('_activateTab')
      this.store.activateTab(tab)
      this.activity.shown(tab)
    }
    return Promise.resolve()
  }

  isActive(tab: { id: string }, groupId: string): boolean {
    return this.store.activeTabGroupId === groupId && this.store.groupById(groupId)?.activeTab === tab.id
  }

  activeTab(): Tab | null {
    return this.store.activeTab
  }

  _focusGroup(to: TabGroup): Promise<void> {
    this.store.activateGroup(to)
    return Promise.resolve()
  }

  /** The new group shares the width of the target. */
  _split(tab: UnplacedTab, target: TabGroup, origin: TabGroup | null | undefined, side: Side): Promise<TabGroup> {
    const neighbour = side === 'left' ? this.leftSibling(target) : this.rightSibling(target)
    const step = side === 'left' ? -GROUP_ORDER_STEP : GROUP_ORDER_STEP
    const order = neighbour ? (target.order + neighbour.order) / 2 : target.order + step
    return this._openTabInNewGroup(tab, { order, width: half(target.width) }, target, origin?.id)
  }

  async _openTabInNewGroup(
    tab: UnplacedTab,
    place: GroupPlace,
    target?: TabGroup | null,
    originId?: string | null,
  ): Promise<TabGroup> {
    const source = this.store.groupById(originId)
    const { id, order, width } = place
    const newGroup = this.store.createNewGroup({ id, order, width })
    this.store.split({ source, destination: newGroup, tab: withDefaults(tab) })
    if (target) this.setTabGroupWidth(target.id, half(target.width))
    this.store.clearDraggingInfo()
    await this.recalculateAllTabs()
    this.store.storeLayout()
    return newGroup
  }

  async _closeTab(tab: { id: string }, groupId: string): Promise<void> {
    const group = this.store.groupById(groupId)
    if (!group) return
    const heir = this.widthHeir(group)
    const endsGroup = group.tabs?.every(({ id }) => id === tab.id)
    if (heir && endsGroup) this.setTabGroupWidth(heir.id, heir.width + group.width)
    this.store.close({ tab, groupId })
    this.cleanupTab(tab)
    await this.recalculateAllTabs()
  }

  /** Brings back a closed group, with the width that its neighbour took over. */
  async _openGroup(group: TabGroup): Promise<void> {
    this.store.createGroup(group)
    const heir = this.widthHeir(group)
    if (heir && heir.width > group.width) this.setTabGroupWidth(heir.id, heir.width - group.width)
    await this.recalculateAllTabs()
    this.store.storeLayout()
  }

  private widthHeir(group: TabGroup): TabGroup | undefined {
    return this.leftSibling(group) ?? this.rightSibling(group)
  }

  async closeTabsByFilter(predicate: (tab: Tab) => boolean): Promise<void> {
    for (const tab of this.store.list.filter(predicate)) {
      const groupId = this.store.groupByTabId(tab.id)
      if (!groupId) continue
      holdFocus()
      await this._closeTab(tab, groupId)
    }
  }

  closeTabsByEntityId(entityId: string): Promise<void> {
    const closed = entityId === JIRA ? TabType.JIRA_APP : entityId
    return this.closeTabsByFilter(tab => tab.entityId === closed)
  }

  async closeGroup(group: TabGroup): Promise<void> {
    this.store.closeGroup(group)
    await this.recalculateAllTabs()
  }

  cleanupTab(tab: { id: string }): void {
    this.scrollPositions.forget(tab.id)
  }

  // Groups and sizes

  setTabGroupWidth(groupId: string, width: number): void {
    this.store.updateGroup({ id: groupId, width })
  }

  leftSibling(group: Pick<TabGroup, 'order'>): TabGroup | undefined {
    return this.store.sortedGroups.findLast(other => other.order < group.order)
  }

  rightSibling(group: Pick<TabGroup, 'order'>): TabGroup | undefined {
    return this.store.sortedGroups.find(other => other.order > group.order)
  }

  /**
   * Brings the tabs up to date after their groups or the vault's records have changed. When it resolves, the new layout
   * is on screen. The width is not needed: groups are drawn in proportion.
   */
  async recalculateAllTabs(_availableWidth?: number): Promise<void> {
    for (const tab of this.store.list) {
      if (tab.type === TabType.MY_DAY) continue
      const defaultData = tabDefaults(tab, this.services)
      if (!isEqual(defaultData, tab.defaultData)) this.store.mutations.updateTab({ tab: { id: tab.id, defaultData } })
    }
    await nextTick()
  }

  // Data of tabs and groups

  getTabData(tabId: string): TabData | undefined {
    return this.store.byId(tabId)?.data
  }

  updateTabData(tabId: string, data: TabData): void {
    this.store.updateTabData({ tabId, data })
  }

  getGroupData(groupId: string, tab: Pick<Tab, 'entityId'>): Record<string, unknown> {
    return this.store.groupById(groupId)?.groupData[tab.entityId] ?? {}
  }

  updateGroupData(groupId: string, entityId: string, data: Record<string, unknown>): void {
    const group = this.store.groupById(groupId)
    if (!group) return
    const merged = { ...group.groupData[entityId], ...data }
    this.store.updateGroup({ id: groupId, groupData: { ...group.groupData, [entityId]: merged } })
  }

  panelOpen(tabId: string): boolean {
    return this.getTabData(tabId)?.panelOpen === true
  }

  /** The issue beside the page of the tab. */
  itemInPanel(tabId: string): string | undefined {
    return this.panelOpen(tabId) ? (this.getTabData(tabId)?.panelData as { id?: string } | null)?.id : undefined
  }

  /** Shows an issue in the panel beside a page, if that is open. Answers false if it is not. */
  showInPanel(tabId: string, panelType: string, id: string): boolean {
    if (!this.panelOpen(tabId) || this.store.byId(tabId)?.type !== TabType.DOCUMENT) return false
    this.updateTabData(tabId, { panelType, panelData: { id } })
    return true
  }
}

/** What the tab itself says wins over what its group remembers, and that over the defaults. */
export function withDefaults(tab: UnplacedTab, groupData: TabData = {}): UnplacedTab {
  return { ...tab, data: { ...tab.defaultData, ...groupData, ...tab.data } }
}

export function placed(tab: UnplacedTab): Tab {
  return { ...tab, order: tab.order ?? 0 }
}

/**
 * Never 0: a group that is joined and split again and again gets narrower, and without any width it would not fill its
 * place.
 */
function half(width: number): number {
  return Math.max(Math.floor(width / 2), 1)
}
