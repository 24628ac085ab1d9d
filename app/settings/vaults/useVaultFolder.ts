import { ref } from 'vue'
import { useServices } from '@/services'
import { ServiceKey } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import { folderOf, lastSegment, safeFileName } from '@/shared/vaultFolder'

/** Gives a vault a folder on disk, and takes it away again. */
export function useVaultFolder(vault: () => Vault) {
  const { config, entities, serviceRegistry } = useServices()
  const filepathError = ref<string | null>(null)

  /** False when the person changed their mind or the folder cannot be used; `filepathError` then says why. */
  async function attachFolder(): Promise<boolean> {
    filepathError.value = null
    const { id } = vault()
    try {
      const filepath = await chooseFolder()
      if (!filepath) return false
      await entities.vault.saveToStore({ id, filepath })
    } catch (error) {
      console.error(`Vault ${id} could not be given a folder`, error)
      refuse('The folder could not be opened')
      return false
    }
    entities.vault.syncToDisk(id)
    return true
  }

  /** The vault learns of its folder only when that is there, so it never claims files that are nowhere. */
  async function chooseFolder(): Promise<string | null> {
    const parent = await window.hostBridge?.selectDirectory({ canCreate: true })
    if (!parent) return null
    const name = safeFileName(vault().name, 'Untitled vault')
    const chosen = parent.replace(/[\\/]$/, '')
    const filepath = chosen + config.sep + name
    const last = await serviceRegistry.invoke(ServiceKey.DEVICE, 'vault:lastFolder', { id: vault().id })
    // The vault may be called otherwise by now than the folder that it had.
    const own = last && (last === chosen || folderOf(last, config.sep) === chosen) ? last : null
    if (own && !entities.vault.isInVault(own) && (await exists(own))) return own
    // A copy of its folder, from another device.
    const isCopy = lastSegment(chosen, config.sep) === name && !(await exists(filepath)) && !(await isEmpty(chosen))
    if (isCopy && !entities.vault.isInVault(chosen)) return chosen
    if (entities.vault.isInVault(filepath)) return refuse('Select a folder outside your other vaults')
    if (await exists(filepath)) return (await isEmpty(filepath)) ? filepath : refuse('Select empty folder')

    await entities.vault.createVaultFolder(filepath)
    return (await exists(filepath)) ? filepath : refuse('The folder could not be created')
  }

  function refuse(reason: string): null {
    filepathError.value = reason
    return null
  }

  async function exists(filepath: string): Promise<boolean> {
    return (await serviceRegistry.invoke(ServiceKey.DEVICE, 'entity:exists', { filepath })) === true
  }

  async function isEmpty(path: string): Promise<boolean> {
    return (await serviceRegistry.invoke(ServiceKey.DEVICE, 'vault:isFolderEmpty', { path })) === true
  }

  /** The files stay where they are. */
  async function detachFolder(): Promise<void> {
    const { id } = vault()
    await entities.vault.saveToStore({ id, filepath: null })
    entities.vault.removeFilepathFromEntities(id)
  }

  return { filepathError, attachFolder, detachFolder }
}
