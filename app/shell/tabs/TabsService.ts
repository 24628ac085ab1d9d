import { omit } from 'lodash-es'
import { TabType } from '@/shared/constants'
import type { Tab, TabGroup, UnplacedTab } from '@/shared/records'
import { asLeftAt } from '@/store/tabs/asLeftAt'
import type { TabHistoryEntry } from '@/store/tabs/TabHistoryEntry'
import { typeAhead } from '@/ui/focus/heldKeys'
import { TabOperations, placed, withDefaults } from './TabOperations'

declare module '@/services' {
  interface AppServices {
    tabs: TabsService
  }
}

export interface OpenTabOptions {
  openInNewTab?: boolean
  /** Whether the tab comes to the front. By default only an empty new tab does. */
  shouldActivate?: boolean
}
type Side = 'left' | 'right'

/** An event of the window: somebody has asked for a tab, which was either new or open already. */
export const TAB_OPENED = 'tab:opened'

/** The narrowest a tab is drawn, in pixels. */
export const MIN_TAB_WIDTH = 320

/**
 * Everything opens, splits and closes through here. What a user does is recorded for the back and forward buttons;
 * the twins that begin with an underscore do the same unrecorded, and only they are called by recorded steps.
 */
export class TabsService extends TabOperations {
  // Opening

  /** What comes to the front gets the keys that are pressed from now on. */
  async openTab(tab: UnplacedTab, groupId?: string | null, options: OpenTabOptions = {}): Promise<void> {
    const open = () => this.openOrActivate(tab, groupId, options)
    await (staysBehind(tab, options) ? open() : typeAhead(open))
    this.services.events.emit(TAB_OPENED)
  }

  private async openOrActivate(tab: UnplacedTab, groupId?: string | null, options: OpenTabOptions = {}): Promise<void> {
    this.services.dropdown.hideAll()
    // What is typed next is for the tab.
    await this.services.modalStack.hideAll()
    this.activity.ping('openTab')

    const group = this.store.groupById(groupId) ?? this.store.activeGroup
    this.activity.opened(tab)
    if (!group) return this.store.openTab({ tab: withDefaults(tab) })

    const shown = this.store.tabOfEntity(group.id, tab.entityId)
    if (shown) {
      if (Object.keys(tab.data).length > 0) this.updateTabData(shown.id, tab.data)
      return this.activateTab(shown, group.id)
    }

    const { openInNewTab = false, shouldActivate } = options
    const previous = this.store.byId(group.activeTab ?? '')
    const opensBeside = openInNewTab || !previous
    const openedAt = new Date()
    let next = tab
    await this.run({
      name: 'openTab',
      // The tab was opened behind the others, and must not come to the front when somebody steps through the history.
      shouldCallForward: !staysBehind(tab, options),
      tab: placed(tab),
      forward: async () => {
        await this._openTab(asLeftAt(openedAt, next), group.id, openInNewTab, shouldActivate)
        // Whoever steps forward to it again finds it where it was left, and not where a link or a search has led.
        next = { ...tab, data: omit(tab.data, 'focus', 'found') }
      },
      backward: () =>
        opensBeside ? this._closeTab(tab, group.id) : this._openTab(asLeftAt(openedAt, previous), group.id, false),
    })
  }

  /** Alt splits to the right; the middle button, Cmd on a Mac and Ctrl elsewhere open a new tab. */
  async openTabWithEvent(
    tab: UnplacedTab,
    event?: MouseEvent | KeyboardEvent | null,
    groupId?: string | null,
  ): Promise<void> {
    this.activity.ping('openTabWithEvent')
    if (event?.altKey) {
      this.activity.clicked(tab, 'Split')
      await typeAhead(() => this.splitRight(tab))
    } else if (event && this.asksForNewTab(event)) {
      this.activity.clicked(tab, 'Open In New Tab')
      await this.openTab(tab, groupId, { openInNewTab: true })
    } else {
      await this.openTab(tab, groupId, { openInNewTab: false })
    }
  }

  isMiddleClick(event: Event): boolean {
    return event instanceof MouseEvent && event.button === 1
  }

  private asksForNewTab(event: MouseEvent | KeyboardEvent): boolean {
    const hasModifier = this.services.config.os === 'mac' ? event.metaKey : event.ctrlKey
    return hasModifier || this.isMiddleClick(event)
  }

  // Splitting

  splitRight(tab: UnplacedTab, target?: TabGroup | null, origin?: TabGroup | null): Promise<TabGroup | undefined> {
    return this.split(tab, target, origin, 'right')
  }

  splitLeft(tab: UnplacedTab, target?: TabGroup | null, origin?: TabGroup | null): Promise<TabGroup | undefined> {
    return this.split(tab, target, origin, 'left')
  }

  private async split(
    tab: UnplacedTab,
    wantedTarget: TabGroup | null | undefined,
    origin: TabGroup | null | undefined,
    side: Side,
  ): Promise<TabGroup | undefined> {
    const target = this.store.groupById(wantedTarget?.id) ?? this.store.activeGroup
    const holdsOthers =
      origin?.id !== target?.id || this.store.groupTabs(target?.id ?? '').some(({ id }) => id !== tab.id)
    if (!target || !holdsOthers) return undefined

    const newGroup = await this._split(tab, target, origin, side)
    this.addToHistory({
      name: side === 'right' ? 'splitRight' : 'splitLeft',
      shouldCallForward: false,
      tab: placed(tab),
      forward: () => this._openTabInNewGroup(tab, newGroup, target, origin?.id),
      backward: async () => {
        this.store.merge({ tab: placed(tab), source: newGroup, destination: origin })
        this.setTabGroupWidth(target.id, target.width)
        await this.recalculateAllTabs()
        this.store.storeLayout()
      },
    })
    return newGroup
  }

  /** Drops a tab into a group: one of another group moves, any other opens there. */
  async splitCenter(tab: UnplacedTab, group: TabGroup, origin?: TabGroup | null): Promise<void> {
    const known = this.store.byId(tab.id)
    if (known && origin && origin.id !== group.id) {
      const index = this.store.groupTabs(group.id).length
      this.store.move({ tab: known, source: origin, destination: group, index })
      this.store.activateTab(known)
      this.addMoveTabToHistory(known, origin, group, index)
    } else {
      if (known && !this.store.groupByTabId(tab.id)) this.store.mutations.forgetTab(tab.id)
      await this.openTab(tab, group.id, { openInNewTab: true, shouldActivate: true })
    }
    this.store.clearDraggingInfo()
    await this.recalculateAllTabs()
    this.store.storeLayout()
  }

  // Activating and focusing

  async activateTab(tab: Tab, groupId: string): Promise<void> {
    if (this.isActive(tab, groupId)) return
    this.activity.ping('activateTab')
    const previousTab = this.activeTab()
    const previousGroup = this.store.activeGroup
    await this.run({
      name: 'activateTab',
      shouldCallForward: true,
      tab,
      forward: () => this._activateTab(tab, groupId),
      backward: () => previousTab && previousGroup && this._activateTab(previousTab, previousGroup.id),
    })
  }

  focusNextGroup(): Promise<void> {
    return this.focusGroupAt(1, 'focusNextGroup')
  }

  focusPreviousGroup(): Promise<void> {
    return this.focusGroupAt(-1, 'focusPreviousGroup')
  }

  private async focusGroupAt(distance: 1 | -1, name: string): Promise<void> {
    const groups = this.store.sortedGroups
    const position = groups.findIndex(group => group.id === this.store.activeTabGroupId)
    const from = groups[position]
    const to = groups.at((position + distance) % groups.length)
    if (!from || !to || from === to) return
    await this.run({ name, shouldCallForward: true, forward: () => this._focusGroup(to) })
  }

  // Closing

  async closeTab(tab: Tab, groupId: string): Promise<void> {
    const group = this.store.groupById(groupId)
    if (!group) return
    this.activity.ping('closeTab')
    await this.run({ shouldCallForward: false, tab, ...this.closingStep(tab, group) })
  }

  private closingStep(tab: Tab, group: TabGroup): Pick<TabHistoryEntry, 'name' | 'forward' | 'backward'> {
    const isOnlyTab = group.tabs?.length === 1
    const restoreScroll = this.scrollPositions.keep(tab.id)
    const close = () => this._closeTab(tab, group.id)

    if (isOnlyTab && this.store.groups.length === 1) {
      const emptyTab = this.createNewTabObject(crypto.randomUUID(), TabType.NEW)
      return {
        name: 'closeTab - last tab & last group',
        forward: () => this._openTab(emptyTab, group.id),
        backward: () => this._openTab(tab, group.id),
      }
    }
    const reopen = () => (isOnlyTab ? this._openGroup(group) : this._openTab(tab, group.id, true, true))
    return {
      name: isOnlyTab ? 'closeTab - last tab' : 'closeTab',
      forward: close,
      backward: () => {
        restoreScroll()
        return reopen()
      },
    }
  }

  /** Closes the other tabs of the tab's group. */
  async closeOtherTabs(tab: Tab): Promise<void> {
    const groupId = this.store.groupByTabId(tab.id)
    const others = groupId ? this.store.groupTabs(groupId).filter(({ id }) => id !== tab.id) : []
    if (!groupId || others.length === 0) return
    await this.run({
      name: 'closeOtherTabs',
      shouldCallForward: false,
      tab,
      forward: async () => {
        for (const other of others) await this._closeTab(other, groupId)
      },
      backward: async () => {
        for (const other of others) await this._openTab(other, groupId, true, false)
      },
    })
  }

  // History

  addToHistory(entry: TabHistoryEntry): void {
    this.store.mutations.addToHistory(entry)
  }

  /** Records a move between groups that has already been made by dragging. */
  addMoveTabToHistory(tab: Tab, source: TabGroup, destination: TabGroup, index: number): void {
    const sourceTabs = (source.tabs ?? []).toSorted((a, b) => a.order - b.order)
    const sourceIndex = Math.max(
      sourceTabs.findIndex(({ id }) => id === tab.id),
      0,
    )
    const moveInto = (from: TabGroup, to: TabGroup, place: number) => {
      if (!this.store.groupById(to.id)) this.store.createNewGroup(to)
      this.store.move({ tab, source: from, destination: to, index: place })
    }
    this.addToHistory({
      name: 'addMoveTabToHistory',
      shouldCallForward: false,
      tab,
      forward: () => moveInto(source, destination, index),
      backward: () => {
        moveInto(destination, source, sourceIndex)
        this.store.updateGroup({ id: destination.id, activeTab: destination.activeTab })
        this.store.activateGroup()
      },
    })
  }

  historyBackward(): Promise<void> {
    return this.store.historyBackward()
  }

  historyForward(): Promise<void> {
    return this.store.historyForward()
  }

  /** Does a step and records it, unless it fails. */
  private async run(entry: TabHistoryEntry): Promise<void> {
    await entry.forward?.()
    this.addToHistory(entry)
  }
}

function staysBehind({ type }: UnplacedTab, { openInNewTab, shouldActivate }: OpenTabOptions): boolean {
  return openInNewTab === true && !(shouldActivate ?? type === TabType.NEW)
}
