import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import { toDayKey } from '@/shared/dates'
import type { Document, Tab } from '@/shared/records'
import { namedModals } from '@/ui/namedScreens'
import { useDocumentStore, useMobileStore, useTabsStore, type Goal } from '@/store'
import type { TrackingActionSource } from '@/tracking'

const SETTINGS_MODAL = 'settings-modal'

/** Where the user is, and ways to other places. */
export class NavigationUtils {
  constructor(private readonly services: AppServices) {}

  /** The shown tab of every group. */
  get activeTabs(): Tab[] {
    return useTabsStore().groups.flatMap(({ activeTab }) => (activeTab && useTabsStore().byId(activeTab)) || [])
  }

  get activeTabId(): string | null {
    return useTabsStore().activeTabId
  }

  get activeTab(): Tab | null {
    return this.activeTabId ? useTabsStore().byId(this.activeTabId) : null
  }

  get activeGroupId(): string | null {
    return useTabsStore().activeTabGroupId
  }

  get activeTabEntityId(): string | null {
    return this.activeTab?.entityId ?? null
  }

  /** The pages on screen, daily pages included. */
  get activeDocuments(): Document[] {
    return this.activeTabs.flatMap(tab => this.shownPage(tab) ?? [])
  }

  openSettings(tab = 'overview', source?: TrackingActionSource): void {
    const { modalStack, tracking } = this.services
    if (modalStack.isOpen(SETTINGS_MODAL)) return

    void modalStack.show({ name: SETTINGS_MODAL, component: namedModals.SettingsModal, bind: { openTab: tab } })
    if (source) tracking.trackEventV2('Settings', { action: 'Open', source, sourceMeta: tab })
  }

  /** A phone has no tabs. Every screen of it knows its depth by the `level` in its address. */
  async openPageOnMobile(pageId: string, place?: Goal['place']): Promise<void> {
    const { router } = this.services
    const level = (Number(router.currentRoute.value.query.level) || 0) + 1
    useMobileStore().setGoal({ pageId, place })
    await router.push({ path: `/mobile/documents/${pageId}`, query: { level } })
  }

  /** Leaves the application: for the system's browser, or for another tab of this one. */
  openExternalLink(address: string | null | undefined): void {
    if (!address) return
    if (this.services.config.platform === 'desktop') void this.openThroughHost(address)
    else if (/^(?:https?|mailto):/i.test(address)) window.open(address, '_blank', 'noopener')
  }

  /** Answers whether the system's browser has opened. Where it has not, the person is told. */
  async openThroughHost(address: string): Promise<boolean> {
    try {
      await window.hostBridge?.openExternal(address)
      return true
    } catch (error) {
      console.error('A link could not be opened', error)
      this.services.utils.showMiscNotification('The link could not be opened')
      return false
    }
  }

  private shownPage(tab: Tab): Document | null {
    const pages = useDocumentStore()
    if (tab.type === TabType.DOCUMENT) return pages.byId(tab.entityId)
    return tab.type === TabType.MY_DAY ? pages.byDailyDoc(toDayKey(new Date(tab.data.date as Date))) : null
  }
}
