import { useServices } from '@/services'
import { useVaultCreation } from '../vault/useVaultCreation'

/** The last step: the vault is made, and the window opens on it. */
export function useFinishOnboarding() {
  const { config, encryption, router, tracking } = useServices()
  const { loading, asksForCloud, createVault } = useVaultCreation('Onboarding')

  async function finish(): Promise<void> {
    if (!(await createVault())) return
    tracking.trackEventV2('Onboarding', { action: 'Complete' })
    await router.push('/')
  }

  /** When name and folder are known. */
  async function goOn(): Promise<void> {
    if (asksForCloud) await router.push('/auth/cloud')
    else if (config.platform === 'web' && !encryption.isEncryptionEnabled()) await router.push('/auth/encryption')
    else await finish()
  }

  return { loading, goOn, finish }
}
