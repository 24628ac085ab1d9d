import { onBeforeUnmount, onMounted } from 'vue'
import { useServices } from '@/services'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import { useVaultStore } from '@/store'
import { readDroppedFiles } from './droppedFiles'

/** Files dropped onto the window join the open vault. */
export function useFileDrop(): void {
  const { serviceRegistry, router, tracking } = useServices()
  const vaults = useVaultStore()

  /** Left to itself, the browser would leave the application and show the file. */
  function swallow(event: DragEvent): void {
    event.preventDefault()
    event.stopPropagation()
  }

  async function importFiles(event: DragEvent): Promise<void> {
    swallow(event)
    const vaultId = vaults.activeVaultId
    const host = window.hostBridge
    const isMainPage = router.currentRoute.value.name === 'index'
    const items = event.dataTransfer?.items
    if (!host || !isMainPage || !vaultId || !items || !holdsFiles(items)) return

    const filepaths = await host.keepDroppedFiles(await readDroppedFiles(items))
    if (filepaths.length === 0) return
    serviceRegistry.emit(ServiceKey.DATABASE, DatabaseOperation.IMPORT_MARKDOWN, { payload: { vaultId, filepaths } })
    tracking.trackEventV2('Import', { action: 'Complete', source: 'Drag & Drop' })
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

function holdsFiles(items: DataTransferItemList): boolean {
  return [...items].some(({ kind }) => kind === 'file')
}
