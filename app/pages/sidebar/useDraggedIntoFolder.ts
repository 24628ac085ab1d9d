import { computed } from 'vue'
import { useDocumentStore, useDragStore, useSidebarStore, type SidebarNode } from '@/store'

/** What a folder or a project takes in when it is let go there: an entry of the tree, or a page from a list. */
export function useDraggedIntoFolder() {
  const [sidebar, drag, documents] = [useSidebarStore(), useDragStore(), useDocumentStore()]

  return computed((): Pick<SidebarNode, 'id' | 'type'> | null => {
    if (sidebar.draggedItem) return sidebar.draggedItem
    const page = documents.byId(drag.dragData?.data.pageId ?? '')
    return page && !page.dailyDoc ? { id: page.id, type: 'document' } : null
  })
}
