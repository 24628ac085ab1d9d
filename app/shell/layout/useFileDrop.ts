import { onBeforeUnmount, onMounted } from 'vue'
import { useServices } from '@/services'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import { useVaultStore } from '@/store'
import { droppedPictures } from '@/ui/focus/droppedPictures'
import { fieldAt } from '@/ui/focus/fields'
import { readDroppedFiles } from './droppedFiles'

/** Files that are dropped onto the window or pasted join the open vault. */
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
    // A page takes pictures for itself. What was dropped with them is left.
    const isLeft = droppedPictures.has(event)
    if ((event.defaultPrevented && !isLeft) || isTextForField(event)) return
    swallow(event)
    const files = listFiles(event.dataTransfer).filter(({ type }) => !isLeft || !isPicture(type))
    // The event has no target any more when the files are read.
    await importInto(folderUnder(event), files)
  }

  /** Pictures are for the page. Programs also add one of the text that they copy. */
  async function importPasted({ clipboardData }: ClipboardEvent): Promise<void> {
    const files = listFiles(clipboardData).filter(({ type }) => !isPicture(type))
    await importInto(null, files)
  }

  async function importInto(folderId: string | null, files: DataTransferItem[]): Promise<void> {
    const vaultId = vaults.activeVaultId
    const host = window.hostBridge
    const isMainPage = router.currentRoute.value.name === 'index'
    if (!host || !isMainPage || !vaultId || !files.length) return

    const filepaths = await readDroppedFiles(files)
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
    document.addEventListener('paste', importPasted)
  })
  onBeforeUnmount(() => {
    document.removeEventListener('dragover', swallow)
    document.removeEventListener('drop', importFiles)
    document.removeEventListener('paste', importPasted)
  })
}

function listFiles(data: DataTransfer | null): DataTransferItem[] {
  return [...(data?.items ?? [])].filter(({ kind }) => kind === 'file')
}

function isPicture(type: string): boolean {
  return /image/i.test(type)
}

/** Text that is dropped on a title, or on any other field, belongs there. */
function isTextForField({ target, dataTransfer }: DragEvent): boolean {
  return fieldAt(target) !== null && !dataTransfer?.types.includes('Files')
}
