import type { WorkerContext } from '../../context'
import { keepHere } from '../leaveCloud'

/**
 * Called when vaults were deleted on another device. A vault with changes that were never sent is kept, on this device
 * alone, and so is one that this device has itself taken out of the cloud.
 */
export async function keepUnsentVaults(context: WorkerContext, ids: string[]): Promise<void> {
  const { Vaults, keys, vaultDatabases } = context.$deviceService
  for (const { id, name, type, staysHere } of await Vaults.listByIds('', ids)) {
    const database = vaultDatabases.list().find(database => database.name === id)
    // Waits for requests under way, which may have reached the cloud before the deletion.
    await database?.sync.settled()
    if (type === 'local' || !(staysHere || (await database?.countUnsent()))) continue

    // A vault outside the cloud is not encrypted, so its records have to be decrypted. Without the keys the pull is
    // made again later.
    if (keys.isLocked) throw new Error(`Vault ${id} has unsent changes, and the keys are locked`)
    await keepHere(context, id)
    if (staysHere) continue
    const message = `The vault “${name}” was deleted on another device. Since it has changes that were not synced, it stays on this one.`
    context.emit('toast', 'message', { message })
  }
}
