import { ref } from 'vue'
import { VaultInVault } from '@/entities/vault/VaultEntityService'
import { useServices } from '@/services'
import { useAuthStore, useOnboardingStore } from '@/store'
import { askToSignIn } from '@/utilities/askToSignIn'

/**
 * Makes the vault that the choices until now describe. Whoever fails can try again; after a success the screen stays
 * as it is until it is gone.
 */
export function useVaultCreation(source: 'Onboarding' | 'New Vault') {
  const services = useServices()
  const { cloudService, config, entities, utils } = services
  const loading = ref(false)

  async function createVault(): Promise<boolean> {
    if (loading.value) return false
    if (!cloudService.isOffered) utils.onboarding.setNewVaultType('local')
    // Without an account nobody could open it, and it would go to whoever signs in next.
    if (useOnboardingStore().config.type === 'remote' && !useAuthStore().loggedIn) {
      askToSignIn(services)
      return false
    }

    loading.value = true
    try {
      await entities.vault.createNewVault(source)
      return true
    } catch (error) {
      loading.value = false
      console.error('The vault could not be made', error)
      utils.showMiscNotification('The vault could not be created', {
        description:
          error instanceof VaultInVault
            ? 'Select a folder outside your other vaults'
            : 'Please check that the folder can be written to.',
      })
      return false
    }
  }

  // Elsewhere there are no folders, and every vault is in the cloud.
  const asksForCloud = cloudService.isOffered && config.platform === 'desktop'

  return { loading, asksForCloud, createVault }
}
