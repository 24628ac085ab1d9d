import { TOLD_TO_ALL, type Vault } from '@/shared/records'
import { idsOf } from '../base/Fields'
import type { WorkerContext } from '../context'
import type { SyncNode } from '../layer/changeLog/SyncNode'
import { SYNC_NODES } from '../layer/schema'
import type { WriteTransaction } from '../layer/Transaction'
import { CLOUD_STATES } from '../sync/protocol/cloudStates'

/**
 * Removes the account and its cloud vaults from this device. The databases of the vaults are deleted when their records
 * are gone. Everything is removed in one transaction, together with what is known of the cloud. Otherwise the vaults
 * could be deleted in the cloud as well, or be given to whoever signs in next.
 */
export async function logout({ $deviceService }: WorkerContext): Promise<void> {
  const { cloud, configDatabase, folders, Users, RecoveryKeys, SessionData, Vaults } = $deviceService
  const ofAccount = [Users.tableName, RecoveryKeys.tableName, SessionData.tableName, CLOUD_STATES]

  async function forgetAccount(transaction: WriteTransaction): Promise<void> {
    for (const name of ofAccount) {
      const table = transaction.table<{ id: string }>(name)
      await table.deleteMany(idsOf(await table.list()))
    }
    const vaults = transaction.table<Vault>(Vaults.tableName)
    await vaults.deleteMany(idsOf(await vaults.listByIndex('type', ['remote'])))
    const nodes = transaction.table<SyncNode>(SYNC_NODES)
    await nodes.deleteMany((await nodes.listByIndex('type', ['remote'])).map(({ id }) => id))
  }

  const tables = [...ofAccount, Vaults.tableName, SYNC_NODES]
  await cloud.whileDisconnected(async () => {
    // Who signs in again finds the pages in the same folders.
    await folders.noteAllOwners()
    await configDatabase.write(tables, { source: TOLD_TO_ALL }, forgetAccount)
  })
}
