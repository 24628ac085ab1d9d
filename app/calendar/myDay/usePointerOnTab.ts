import { onBeforeUnmount, onMounted, shallowRef, type ShallowRef } from 'vue'

/** What the pointer goes to. Menus, bars and dialogs above belong to the place on which it was before. */
const PLACES = '#sidebar, .app-header, .tab-group-header, [role="tabpanel"]'

/** Whether the pointer is on the tab whose content has this element. */
export function usePointerOnTab(content: () => Element | undefined): ShallowRef<boolean> {
  const isOnTab = shallowRef(false)

  function follow({ target, buttons }: MouseEvent): void {
    // Whoever selects words may leave the tab, and the window, with the button held.
    const place = buttons ? null : (target as Element).closest(PLACES)
    if (place) isOnTab.value = place.contains(content() ?? null)
  }

  onMounted(() => window.addEventListener('mousemove', follow, { capture: true }))
  onBeforeUnmount(() => window.removeEventListener('mousemove', follow, { capture: true }))
  return isOnTab
}
