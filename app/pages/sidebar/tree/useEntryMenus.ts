import { shallowRef } from 'vue'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import { contentOf } from '@/ui/namedScreens'
import { useFolderStore } from '@/store'
import FolderContextMenu from '../../menus/FolderContextMenu.vue'

interface Entry {
  id: string
  type: 'document' | 'folder'
}

const SOURCE = 'Sidebar'

/** What the pages and folders of the sidebar open: themselves and their menus. */
export function useEntryMenus() {
  const { contextMenu, tabs, tracking } = useServices()
  /** The entry whose menu is open. */
  const highlightedId = shallowRef<string | null>(null)
  /** The entry whose name is a field. */
  const renamedId = shallowRef<string | null>(null)

  function openEntry({ id }: Entry, event: MouseEvent | KeyboardEvent): void {
    tracking.trackEventV2('Page', { action: 'Open', source: SOURCE, entityId: id })
    void tabs.openTabWithEvent(tabs.createNewTabObject(id, TabType.DOCUMENT), event)
  }

  function openMenu(entry: Entry, event: MouseEvent): void {
    const menu = entry.type === 'folder' ? folderMenu(entry.id) : pageMenu(entry.id)
    if (!menu) return
    void contextMenu.show(event, { ...menu, onClose: () => (highlightedId.value = null) })
    highlightedId.value = entry.id
  }

  function folderMenu(id: string) {
    const folder = useFolderStore().byId(id)
    return (
      folder && {
        component: FolderContextMenu,
        bind: { folder, canRename: true },
        on: { rename: () => (renamedId.value = id) },
      }
    )
  }

  function pageMenu(id: string) {
    const component = contentOf('pageMenu')
    const tab = tabs.createNewTabObject(id, TabType.DOCUMENT)
    const on = { rename: () => (renamedId.value = id) }
    return component && { component, bind: { id, tab, invokeFrom: 'sidebar', source: SOURCE, canRename: true }, on }
  }

  return { highlightedId, renamedId, openEntry, openMenu }
}
