import { watch, type ComputedRef } from 'vue'
import { useServices } from '@/services'
import type { Document, TabData } from '@/shared/records'
import { useDocumentStore } from '@/store'

/**
 * A tab can be opened for a page that does not exist yet (`isNew`). The page is then made here. One that was stored and is
 * missing has been deleted, maybe while its tab was closed with the window. Made anew, it would take its name from all
 * links to it.
 */
export function useShownPage(
  pageId: string | null | undefined,
  page: ComputedRef<Document | null>,
  tabData: ComputedRef<TabData>,
  updateTabData: (data: TabData) => void,
): void {
  const { entities } = useServices()
  const documents = useDocumentStore()

  // Another editor of this page may still hold back what was typed a moment ago.
  if (page.value) void documents.flush(page.value.id)

  watch(
    () => page.value && page.value.status === 'new',
    isNew => isNew !== null && isNew !== Boolean(tabData.value.isNew) && updateTabData({ isNew }),
    { immediate: true },
  )

  // Until all pages are there, a missing one may be on its way.
  watch(
    () => documents.isRead,
    isRead => {
      if (isRead && !page.value && pageId) createPage(pageId)
    },
    { immediate: true },
  )

  if (!documents.isRead && !page.value && pageId) {
    void documents.fetchEarly([pageId]).then(isCertain => isCertain && !page.value && createPage(pageId))
  }

  function createPage(id: string): void {
    if (!tabData.value.isNew || documents.wasDeleted(id)) return
    const { projectId, template } = tabData.value as { projectId?: string | null; template?: boolean }
    void documents.new({
      ...entities.page.newPage(id),
      content: '<p></p>',
      status: 'new',
      projectId: projectId ?? null,
      sharingUuid: template ? null : entities.folder.addressForNew(projectId),
      template,
    })
  }
}
