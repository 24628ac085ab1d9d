import { useServices } from '@/services'
import type { LeavingOutcome } from '@/shared/bus/requests/database'
import type { Vault } from '@/shared/records'
import { useVaultFolder } from './useVaultFolder'
import VaultChangeTypeModal from './VaultChangeTypeModal.vue'

const refusals: Record<Exclude<LeavingOutcome, 'left'>, string> = {
  'signed out': 'Sign in, then try again.',
  unreachable: 'The cloud could not be reached. Try again when you are connected.',
  'changed meanwhile': 'Somebody is writing in it on another device. Try again in a moment.',
}

/** Moves a vault into the cloud, and out of it. */
export function useVaultType(vault: () => Vault) {
  const { entities, modalStack, tracking, utils } = useServices()
  const { filepathError, attachFolder, detachFolder } = useVaultFolder(vault)

  function changeVaultType(): void {
    const bind = { vault: vault() }
    void modalStack.show({ component: VaultChangeTypeModal, bind, on: { 'vault:change-type': turnInto } })
  }

  async function turnInto(type: Vault['type']): Promise<void> {
    try {
      await (type === 'local' ? turnLocal() : turnRemote())
    } catch (error) {
      console.error(`The type of vault ${vault().id} could not be changed`, error)
      utils.showMiscNotification('The type of the vault could not be changed')
    }
  }

  /** Outside the cloud only when it has let the vault go. */
  async function turnLocal(): Promise<void> {
    const { id } = vault()
    const outcome = await entities.vault.turnOffCloudSync(id)
    if (outcome !== 'left')
      return utils.showMiscNotification('The vault is still in the cloud', { description: refusals[outcome] })
    await entities.vault.saveToStore({ id, type: 'local' })
    if (vault().filepath || (await attachFolder()))
      tracking.trackEventV2('Vault', { action: 'Change Type', sourceMeta: 'Local' })
  }

  /** Sync begins only once the vault is stored as one of the cloud. */
  async function turnRemote(): Promise<void> {
    const { id } = vault()
    await entities.vault.saveToStore({ id, type: 'remote' })
    await entities.vault.turnOnCloudSync(id)
    tracking.trackEventV2('Vault', { action: 'Change Type', sourceMeta: 'Remote' })
  }

  return { filepathError, attachFolder, detachFolder, changeVaultType }
}
