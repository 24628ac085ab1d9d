import type { WorkerContext } from '../../context'

/**
 * What was written here and never sent would be lost with a vault that was deleted elsewhere. So the vault stays, on this
 * device alone.
 */
export async function keepUnsentVaults({ $deviceService, emit }: WorkerContext, ids: string[]): Promise<void> {
  const { Vaults, keys, vaultDatabases } = $deviceService
  for (const { id, name, type } of await Vaults.listByIds('', ids)) {
    const database = vaultDatabases.list().find(database => database.name === id)
    // What was on its way when the vault was deleted may have arrived before.
    await database?.sync.settled()
    if (type === 'local' || !(await database?.countUnsent())) continue

    // Outside the cloud its records must be open. Until they can be, this pull is made again.
    if (keys.isLocked) throw new Error(`Vault ${id} has unsent changes, and the keys are locked`)
    await Vaults.save('', { id, type: 'local' }, { clientId: '*' })
    const message = `The vault “${name}” was deleted on another device. Since it has changes that were not synced, it stays on this one.`
    emit('toast', 'message', { message })
  }
}
