import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import { useLabelStore } from '../label/useLabelStore'
import { useTasksStore } from '../tasks/useTasksStore'
import { useVaultStore } from '../vault/useVaultStore'
import type { PageTables } from './pageTables'
import type { PageSaving } from './savePages'

/** Pages leave the database first and then the window, with everything that was read from them. */
export function createPageDeletion(services: AppServices, tables: PageTables, saving: PageSaving) {
  /** What the person wrote last is saved before: it belongs to the file that goes to the trash. */
  async function deletePage(id: string): Promise<void> {
    await leavePageScreen()
    await deleteWithoutRedirect(id)
  }

  async function deleteWithoutRedirect(id: string): Promise<void> {
    const vaultId = tables.pages.get(id)?.vaultId
    if (!vaultId) return
    try {
      await saving.flush(id)
      await services.workers.database.Documents.delete(vaultId, { id })
      forget([id])
    } catch (error) {
      console.error(`Page ${id} could not be deleted`, error)
    }
  }

  /** On a phone the screen shows one page, which must not be the one that goes. */
  async function leavePageScreen(): Promise<void> {
    const { config, router } = services
    const isPageScreen = router.currentRoute.value.name === 'mobile-documents-id'
    if (config.platform === 'mobile' && isPageScreen) await router.push('/mobile/sidebar')
  }

  async function deleteArchived(): Promise<void> {
    const ids = tables.byTrait.rows('archived').map(page => page.id)
    const vaultId = useVaultStore().activeVaultId
    if (!vaultId || ids.length === 0) return
    await saving.flush()
    const fields = { entity: ids.map(id => ({ id })), meta: { writeToDevice: true } }
    await services.workers.database.request(DatabaseOperation.DELETE_BULK, 'documents', vaultId, fields)
    forget(ids)
  }

  /** The window's copies alone. Unsaved changes go too: storing them would bring the pages back. */
  function forget(ids: readonly string[]): void {
    saving.saver.discard(edit => ids.includes(edit.fields.id))
    forgetTasks(ids)
    const labels = ids.map(id => ({ id, labels: tables.maps.get(id)?.labels ?? [] }))
    useLabelStore().removeLabelsMapBatch({ toProcess: labels, type: 'pages' })
    tables.delete(ids)
  }

  /** A task that another page holds as well stays. */
  function forgetTasks(pageIds: readonly string[]): void {
    const store = useTasksStore()
    for (const pageId of pageIds) {
      const taskIds = [...new Set([...(tables.maps.get(pageId)?.tasks ?? []), ...tables.tasks.onPage(pageId)])]
      store.mutations.removeFromPageMap({ tasks: taskIds, page: { id: pageId } })
      store.mutations.delete(taskIds.filter(id => !store.pageMap.get(id)?.length))
    }
  }

  return { deletePage, deleteWithoutRedirect, leavePageScreen, deleteArchived, forget }
}
export type PageDeletion = ReturnType<typeof createPageDeletion>
