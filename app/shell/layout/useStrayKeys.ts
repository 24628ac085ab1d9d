import { onBeforeUnmount, onMounted } from 'vue'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import type { Tab } from '@/shared/records'
import { useDocumentStore, useTabsStore } from '@/store'
import { hasModifier, isWriting } from '@/ui/focus/fields'
import { giveToText } from '@/ui/focus/heldKeys'
import { scrollByKey } from '@/ui/focus/scrollByKey'
import { expectText, isTextLeft, wasFocusedByPointer } from '@/ui/focus/writing'
import { pressesFocusedControl } from '../shortcuts/focusedControl'

/**
 * What is typed while no field has the focus, and nothing else has a use for it, is written in the shown page. Where that
 * takes nothing, and for keys without a letter, the page is scrolled.
 */
export function useStrayKeys(): void {
  const { encryption, tabs } = useServices()
  expectText(() => !encryption.isVaultLocked && willHaveText(tabs.activeTab()))

  function catchKey(event: KeyboardEvent): void {
    if (event.defaultPrevented || event.isComposing || hasModifier(event) || isWriting()) return
    // The blank presses a button that was reached by keys. After a click on it, the blank is one between two words.
    if (pressesFocusedControl(event) && !wasFocusedByPointer()) return
    const hasNoFocus = event.target === document.body
    // Whoever has left the text on purpose turns over its pages with the blank.
    const isTyped = event.key.length === 1 && !(event.key === ' ' && hasNoFocus && isTextLeft.value)
    if (isTyped && !(event.target instanceof HTMLSelectElement) && giveToText(event)) return
    const page = document.querySelector(`[data-column="${useTabsStore().activeTabGroupId}"] #editor-wrapper`)
    if (page && hasNoFocus && scrollByKey(event, page)) event.preventDefault()
  }

  onMounted(() => window.addEventListener('keydown', catchKey))
  onBeforeUnmount(() => window.removeEventListener('keydown', catchKey))
}

/** An import that fails removes the pages whose texts it has not brought. */
function willHaveText(tab: Tab | null): boolean {
  if (tab?.type === TabType.DOCUMENT) return !useDocumentStore().isRemoved(tab.entityId)
  return tab?.type === TabType.MY_DAY
}
