import type { WorkerContext } from '../../context'
import { keepHere } from '../../controller/leaveCloud'

/**
 * What was written here and never sent would be lost with a vault that was deleted elsewhere. So the vault stays, on this
 * device alone. So does one that this device has taken out of the cloud itself.
 */
export async function keepUnsentVaults(context: WorkerContext, ids: string[]): Promise<void> {
  const { Vaults, keys, vaultDatabases } = context.$deviceService
  for (const { id, name, type, staysHere } of await Vaults.listByIds('', ids)) {
    const database = vaultDatabases.list().find(database => database.name === id)
    // What was on its way when the vault was deleted may have arrived before.
    await database?.sync.settled()
    if (type === 'local' || !(staysHere || (await database?.countUnsent()))) continue

    // Outside the cloud its records must be open. Until they can be, this pull is made again.
    if (keys.isLocked) throw new Error(`Vault ${id} has unsent changes, and the keys are locked`)
    await keepHere(context, id)
    if (staysHere) continue
    const message = `The vault “${name}” was deleted on another device. Since it has changes that were not synced, it stays on this one.`
    context.emit('toast', 'message', { message })
  }
}
