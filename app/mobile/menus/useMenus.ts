import type { Component } from 'vue'
import { useServices } from '@/services'
import FolderDropdown from './FolderDropdown.vue'
import PageDropdown from './PageDropdown.vue'

/** Opens the menus of pages and folders. They get an id and read the record, as a list may hold only a part of it. */
export function useMenus() {
  const { pane, utils } = useServices()

  const showing = (component: Component) => async (id: string) => {
    await utils.mobile.closeKeyboard()
    pane.show({ component, type: 'dropdown', bind: { id } })
  }

  return { showPageMenu: showing(PageDropdown), showFolderMenu: showing(FolderDropdown) }
}
