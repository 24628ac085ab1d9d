import { shallowRef } from 'vue'
import { startConnecting, type ConnectKind } from '@/entities/integration/startConnecting'
import { useServices } from '@/services'
import { useVaultStore } from '@/store'

/** Connects an account to the active vault. Whoever sees the account arrive may end `loading` sooner. */
export function useConnect(kind: ConnectKind, isInSettings = false) {
  const services = useServices()
  const loading = shallowRef(false)

  async function connect(): Promise<void> {
    const vaultId = useVaultStore().activeVaultId
    if (!vaultId) return
    loading.value = true
    await startConnecting(services, kind, vaultId, isInSettings).finally(() => (loading.value = false))
  }

  return { loading, connect }
}
