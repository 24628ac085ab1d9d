import { onBeforeUnmount, onMounted } from 'vue'
import { useServices } from '@/services'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import { useVaultStore } from '@/store'
import { fieldAt } from '@/ui/focus/fields'
import { readDroppedFiles } from './droppedFiles'

/** Files dropped onto the window join the open vault. */
export function useFileDrop(): void {
  const { entities, serviceRegistry, router, tracking, notification } = useServices()
  const vaults = useVaultStore()

  /** Left to itself, the browser would leave the application and show the file. */
  function swallow(event: DragEvent): void {
    if (isTextForField(event)) return
    event.preventDefault()
    event.stopPropagation()
  }

  async function importFiles(event: DragEvent): Promise<void> {
    // The editor takes pictures for itself.
    if (event.defaultPrevented || isTextForField(event)) return
    swallow(event)
    const vaultId = vaults.activeVaultId
    const host = window.hostBridge
    const isMainPage = router.currentRoute.value.name === 'index'
    const items = event.dataTransfer?.items
    if (!host || !isMainPage || !vaultId || !items || !holdsFiles(items)) return

    // The event has no target any more when the files are read.
    const folderId = folderUnder(event)
    const filepaths = await readDroppedFiles(items)
      .then(files => host.keepDroppedFiles(files))
      .catch(reportFailure)
    if (!filepaths?.length) return
    const payload = { vaultId, filepaths, folderId }
    serviceRegistry.emit(ServiceKey.DATABASE, DatabaseOperation.IMPORT_MARKDOWN, { payload })
    tracking.trackEventV2('Import', { action: 'Complete', source: 'Drag & Drop' })
  }

  /** The folder of the sidebar's tree on which something was dropped. */
  function folderUnder({ target }: DragEvent): string | null {
    const row = target instanceof Element ? target.closest<HTMLElement>('[role="treeitem"]') : null
    return entities.folder.byId(row?.dataset.id ?? '')?.id ?? null
  }

  function reportFailure(error: unknown): void {
    console.error('Dropped files could not be read', error)
    notification.show({
      component: () => import('@/ui/notifications/ErrorNotification.vue'),
      bind: { displayText: 'The files could not be read' },
    })
  }

  onMounted(() => {
    document.addEventListener('dragover', swallow)
    document.addEventListener('drop', importFiles)
  })
  onBeforeUnmount(() => {
    document.removeEventListener('dragover', swallow)
    document.removeEventListener('drop', importFiles)
  })
}

/** Text that is dropped on a title, or on any other field, belongs there. */
function isTextForField({ target, dataTransfer }: DragEvent): boolean {
  return fieldAt(target) !== null && !dataTransfer?.types.includes('Files')
}

function holdsFiles(items: DataTransferItemList): boolean {
  return [...items].some(({ kind }) => kind === 'file')
}
