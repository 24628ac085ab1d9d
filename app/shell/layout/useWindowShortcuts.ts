import { computed, onBeforeUnmount, onMounted } from 'vue'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import { useTabsStore, useVaultStore } from '@/store'
import { whenTrue } from '@/store/records/whenTrue'
import { makeOne } from '@/ui/focus/makeOne'
import { pageOfTab } from '../tabs/tabTitle'

const SOURCE = 'Shortcut'
const SETTINGS_MODAL = 'settings-modal'

/** The keys that work on every screen of the desktop window. */
export function useWindowShortcuts(): void {
  const { encryption, entities, shortcutsManager, events, modalStack, tabs, utils, tracking } = useServices()
  const store = useTabsStore()
  const vaults = useVaultStore()
  const aliases = shortcutsManager.availableShortcuts

  function toggleSettings(): void {
    if (modalStack.isOpen(SETTINGS_MODAL)) void modalStack.hide(SETTINGS_MODAL)
    else utils.navigation.openSettings('overview', SOURCE)
  }

  function openSearch(): void {
    events.emit('open-search', { includeInteractions: true, source: SOURCE })
  }

  function openFullSearch(): void {
    events.emit('open-full-search')
    trackFullSearch('Search')
  }

  function askAssistant(): void {
    if (!utils.assistant.assistantEnabled) {
      // The assistant is off. Its settings tell what is missing.
      return entities.vault.isLocal ? utils.navigation.openSettings('assistant', SOURCE) : undefined
    }
    events.emit('open-full-search', { query: '', type: 'assistant' })
    trackFullSearch('Assistant')
  }

  function trackFullSearch(sourceMeta: string): void {
    tracking.trackEventV2('Full Search', { action: 'Open Full Search', source: SOURCE, sourceMeta })
  }

  function findInPage(): void {
    const tab = tabs.activeTab()
    if (tab?.type !== TabType.DOCUMENT && tab?.type !== TabType.MY_DAY) return
    store.updateTabData({ tabId: tab.id, data: { searchOpen: true, searchFocus: true, searchTerm: '' } })
  }

  function togglePagePanel(): void {
    const tab = tabs.activeTab()
    if (tab?.type === TabType.DOCUMENT)
      events.emit(`toggle-panel-${tab.id}`, { panel: 'page', data: null, source: SOURCE })
  }

  async function createPage(): Promise<void> {
    await makeOne(async () => {
      // Right after a start the window does not know yet where the page belongs.
      await whenTrue(computed(() => vaults.activeVaultId !== null))
      if (encryption.isVaultLocked) return encryption.openPassphraseModal()
      const entityId = await utils.page.newPage()
      tracking.trackEventV2('Page', { action: 'Create', source: SOURCE, entityId })
      await tabs.openTab(tabs.createNewTabObject(entityId, TabType.DOCUMENT))
    })
  }

  function sharePage(): void {
    const tab = tabs.activeTab()
    const page = tab?.type === TabType.DOCUMENT ? pageOfTab(tab.entityId) : null
    if (page) utils.page.sharePage(page)
  }

  function registerShortcuts(): void {
    shortcutsManager.enableNamespace('header')
    shortcutsManager.enableNamespace('sidebar')
    shortcutsManager.registerShortcut(aliases.OPEN_SETTINGS, toggleSettings)
    shortcutsManager.registerShortcut(aliases.OPEN_SEARCH, openSearch)
    shortcutsManager.registerShortcut(aliases.OPEN_FULL_SEARCH, openFullSearch)
    shortcutsManager.registerShortcut(aliases.OPEN_XRAY, askAssistant)
    shortcutsManager.registerShortcut(aliases.OPEN_DOCUMENT_SEARCH, findInPage)
    shortcutsManager.registerShortcut(aliases.PANEL_INFO, togglePagePanel)
    shortcutsManager.registerShortcut(aliases.NEW_DOCUMENT, createPage)
    shortcutsManager.registerShortcut(aliases.SHARE, sharePage)
  }

  onMounted(registerShortcuts)
  onBeforeUnmount(() => shortcutsManager.clear())
}
