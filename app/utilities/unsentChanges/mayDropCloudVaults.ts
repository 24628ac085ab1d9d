import type { AppServices } from '@/services'
import { useDocumentStore, useTasksStore, useVaultStore } from '@/store'
import type { CloseModal } from '@/ui/modal/modalKey'

/** What was typed a moment ago is on its way, and no reason to alarm anybody. */
const patience = 2000

interface Leaving {
  /** What leads to this, as the accepting button says it. */
  act: string
  /** Afterwards encrypted vaults open only with the passphrase, which nobody has typed for months. */
  endsSession: boolean
}

/** Whether this device's copies of the cloud vaults may go: they can come back whole, or the person lets them go. */
export async function mayDropCloudVaults(services: AppServices, { act, endsSession }: Leaving): Promise<boolean> {
  if (!useVaultStore().list.some(({ type }) => type === 'remote')) return true
  useTasksStore().flushStatus()
  // A locked vault stores nothing until it is unlocked, so nobody waits for it here.
  void useDocumentStore().flush()

  const until = Date.now() + patience
  let unsent = await countUnsent(services)
  while (unsent > 0 && Date.now() < until) {
    await new Promise(resolve => setTimeout(resolve, 200))
    unsent = await countUnsent(services)
  }
  const needsPassphrase = endsSession && services.encryption.isEncryptionEnabled()
  if (unsent === 0 && !needsPassphrase) return true

  let isAccepted = false
  function discard(close: CloseModal): void {
    isAccepted = true
    void close()
  }
  const component = () => import('./DropCloudVaultsModal.vue')
  await services.modalStack.show({ component, bind: { unsent, act, needsPassphrase }, on: { discard } })
  return isAccepted
}

/** What the database gets meanwhile is counted twice rather than never. */
async function countUnsent({ serviceRegistry }: AppServices): Promise<number> {
  const vaultIds = useVaultStore().list.flatMap(({ id, type }) => (type === 'remote' ? id : []))
  const unstored = await useDocumentStore().countUnstored(vaultIds)
  return unstored + Number(await serviceRegistry.invoke('database', 'database count unsent changes'))
}
