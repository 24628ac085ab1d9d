import { useServices } from '@/services'
import { useOnboardingStore, useVaultStore } from '@/store'
import { useVaultCreation } from '../vault/useVaultCreation'

/** The last step: the vault is made, and the window opens on it. */
export function useFinishOnboarding() {
  const { cloudService, config, encryption, router, tracking } = useServices()
  const { loading, asksForCloud, createVault } = useVaultCreation('Onboarding')

  /** When all about the vault is chosen. Accounts are connected to a cloud vault that is there, so that one comes first. */
  async function finish(): Promise<void> {
    if (!cloudService.isOffered || config.platform === 'mobile') return complete()
    if (useOnboardingStore().config.type === 'local' || (await createVault())) await router.push('/auth/integrations')
  }

  async function complete(): Promise<void> {
    const isMade = router.currentRoute.value.path === '/auth/integrations' && useVaultStore().activeVaultId
    if (!isMade && !(await createVault())) return
    tracking.trackEventV2('Onboarding', { action: 'Complete' })
    await router.push('/')
  }

  /** When name and folder are known. */
  async function goOn(): Promise<void> {
    if (asksForCloud) await router.push('/auth/cloud')
    else if (config.platform === 'web' && !encryption.isEncryptionEnabled()) await router.push('/auth/encryption')
    else await finish()
  }

  return { loading, goOn, finish, complete }
}
