import type { AppServices } from '@/services'
import { useDocumentStore, useTasksStore, useVaultStore } from '@/store'
import type { CloseModal } from '@/ui/modal/modalKey'

/** What was typed a moment ago is on its way, and no reason to alarm anybody. */
const patience = 2000

/** Whether this device's copies of the cloud vaults may go: the cloud has everything, or the person lets it go. */
export async function mayDropCloudVaults(services: AppServices, accept: string): Promise<boolean> {
  if (!useVaultStore().list.some(({ type }) => type === 'remote')) return true
  useTasksStore().flushStatus()
  await useDocumentStore().flush()

  const until = Date.now() + patience
  let count = await countUnsent(services)
  while (count > 0 && Date.now() < until) {
    await new Promise(resolve => setTimeout(resolve, 200))
    count = await countUnsent(services)
  }
  if (count === 0) return true

  let isAccepted = false
  function discard(close: CloseModal): void {
    isAccepted = true
    void close()
  }
  const component = () => import('./UnsentChangesModal.vue')
  await services.modalStack.show({ component, bind: { count, accept }, on: { discard } })
  return isAccepted
}

async function countUnsent({ serviceRegistry }: AppServices): Promise<number> {
  return Number(await serviceRegistry.invoke('database', 'database count unsent changes'))
}
