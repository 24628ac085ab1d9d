import type { Component } from 'vue'
import { useServices } from '@/services'
import FolderDropdown from './FolderDropdown.vue'
import PageDropdown from './PageDropdown.vue'

/** The menus read their record by its id: what a list holds of it may be only a part. */
export function useMenus() {
  const { pane, utils } = useServices()

  const showing = (component: Component) => async (id: string) => {
    await utils.mobile.closeKeyboard()
    pane.show({ component, type: 'dropdown', bind: { id } })
  }

  return { showPageMenu: showing(PageDropdown), showFolderMenu: showing(FolderDropdown) }
}
