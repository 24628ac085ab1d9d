import { inject } from 'vue'
import { useServices } from '@/services'
import type { ShortcutNamespace } from '../shortcuts/keybinds'
import { TabInjectionKeys } from './injectionKeys'
import { useActiveTabKeys } from './useActiveTabKeys'

/** Binds keys for the list in the active tab, by their aliases. They do nothing while a text has the focus. */
export function useListKeys(namespace: ShortcutNamespace, bindings: Record<string, () => void>): void {
  const { shortcutsManager } = useServices()
  const tabId = inject(TabInjectionKeys.TAB_ID)!
  const isActive = inject(TabInjectionKeys.IS_ACTIVE)!

  function register(): void {
    shortcutsManager.enableNamespace(namespace)
    for (const [alias, handler] of Object.entries(bindings)) shortcutsManager.registerShortcut(alias, handler)
  }

  function remove(): void {
    shortcutsManager.disableNamespace(namespace)
    shortcutsManager.removeShortcut(...Object.keys(bindings))
  }

  useActiveTabKeys(tabId, isActive, register, remove)
}
