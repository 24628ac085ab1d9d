import { onBeforeUnmount, onMounted } from 'vue'
import { useServices } from '@/services'
import { useTabsStore } from '@/store'
import { usePlatform } from './usePlatform'

/**
 * Cmd+W, or Ctrl+W, closes the tab. The person can't give it another meaning, because browsers have one of their own:
 * they would close the whole window.
 */
export function useCloseTabKey(): void {
  const { contextMenu, tabs, modalStack } = useServices()
  const store = useTabsStore()
  const { isMac } = usePlatform()

  function handleKeyDown(event: KeyboardEvent): void {
    const hasModifier = isMac ? event.metaKey : event.ctrlKey
    if (!hasModifier || event.altKey || event.shiftKey || event.key.toLowerCase() !== 'w') return
    event.preventDefault()
    const { activeTab, activeTabGroupId } = store
    if (!activeTab || !activeTabGroupId || event.repeat || modalStack.isOpen()) return
    // The open menu may be that of the tab.
    contextMenu.hide()
    void tabs.closeTab(activeTab, activeTabGroupId)
  }

  onMounted(() => window.addEventListener('keydown', handleKeyDown, { capture: true }))
  onBeforeUnmount(() => window.removeEventListener('keydown', handleKeyDown, { capture: true }))
}
