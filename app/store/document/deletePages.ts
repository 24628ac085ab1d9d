import type { AppServices } from '@/services'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import { useLabelStore } from '../label/useLabelStore'
import { useKnownVaults } from '../vault/useKnownVaults'
import type { PageTables } from './pageTables'
import type { PageSaving } from './savePages'

/** Pages leave the database first and then the window, with everything that was read from them. */
export function createPageDeletion(services: AppServices, tables: PageTables, saving: PageSaving) {
  /** Answers whether the page is gone; where it is not, the person has been told. */
  async function deletePage(id: string): Promise<boolean> {
    await leavePageScreen([id])
    return deleteWithoutRedirect(id)
  }

  /** Saves what was typed last before it deletes the page: the file goes to the trash, and should hold it. */
  async function deleteWithoutRedirect(id: string): Promise<boolean> {
    const vaultId = tables.pages.get(id)?.vaultId
    if (!vaultId) return true
    try {
      await saving.flush(id)
      await services.workers.database.Documents.delete(vaultId, { id })
      forget([id])
      return true
    } catch (error) {
      console.error(`Page ${id} could not be deleted`, error)
      services.serviceRegistry.emit(ServiceKey.TOAST, 'message', { message: 'The page could not be deleted.' })
      return false
    }
  }

  /** A phone shows one page at a time. If that one is to be deleted, it goes back to the list first. */
  async function leavePageScreen(ids: readonly string[]): Promise<void> {
    const { name, params } = services.router.currentRoute.value
    if (name === 'mobile-documents-id' && ids.includes(String(params.id)))
      await services.router.replace('/mobile/sidebar?level=0')
  }

  async function deleteArchived(): Promise<void> {
    const ids = tables.byTrait.rows('archived').map(page => page.id)
    const vaultId = useKnownVaults().activeVaultId
    if (!vaultId || ids.length === 0) return
    await saving.flush()
    const fields = { entity: ids.map(id => ({ id })), meta: { writeToDevice: true } }
    await services.workers.database.request(DatabaseOperation.DELETE_BULK, 'documents', vaultId, fields)
    forget(ids)
  }

  /** The window's copies alone. Unsaved changes go too: storing them would bring the pages back. */
  function forget(ids: readonly string[]): void {
    saving.saver.discard(edit => ids.includes(edit.fields.id))
    for (const id of ids) {
      services.entities.page.forgetExceptions(tables.pages.get(id))
      const taskIds = new Set([...(tables.maps.get(id)?.tasks ?? []), ...tables.tasks.onPage(id)])
      services.entities.task.forgetTasks([...taskIds], { id })
    }
    const toProcess = ids.map(id => ({ id, labels: tables.maps.get(id)?.labels ?? [] }))
    useLabelStore().removeLabelsMapBatch({ toProcess, type: 'pages' })
    tables.delete(ids)
  }

  return { deletePage, deleteWithoutRedirect, leavePageScreen, deleteArchived, forget }
}
export type PageDeletion = ReturnType<typeof createPageDeletion>
