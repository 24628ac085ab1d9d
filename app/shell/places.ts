import { shallowReactive, type Component } from 'vue'
import { resolveComponent, type ComponentLoader } from '@/ui/shownComponent'

type PlaceName =
  /** The column at the left. */
  | 'sidebar'
  /** What follows the pointer while an entry of the sidebar is dragged. */
  | 'sidebarGhost'
  /** The same for a page of a list. */
  | 'pageListGhost'
  /** The search field of the header. */
  | 'quickSearch'
  /** The list of vaults behind the square in the header. */
  | 'vaultSwitcher'
  /** The menu of a right-click on a page. */
  | 'pageMenu'
  /** The dates behind the date of a task. */
  | 'taskDatePicker'
  /** The same for the date of a page. */
  | 'pageDatePicker'
  /** The pictures behind the icon of a page or folder. */
  | 'emojiPicker'
  /** The pages and issues that a page is linked with. */
  | 'pageLinks'
  /** Shows and changes the status of a page. */
  | 'pageStatus'
  /** What can be done with the selected text of a page. */
  | 'selectionMenu'
  /** The strip above a page whose text is searched. */
  | 'findBar'
  /** What is known about a page, beside its text. */
  | 'pagePanel'

/** What other folders bring to the window's frame; a place without an entry stays empty. */
export const windowPlaces = shallowReactive<Partial<Record<PlaceName, ComponentLoader>>>({})

export function contentOf(name: PlaceName): Component | undefined {
  const loader = windowPlaces[name]
  return loader && resolveComponent(loader)
}

/** Floating hints of the editor are drawn inside the element with this id. */
export const POPUP_HOST_ID = 'popup-host'
