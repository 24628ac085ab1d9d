import { idsOf } from '../../base/Fields'
import type { WorkerContext } from '../../context'
import { isInCloud, readCloudStates, storeCloudStates } from '../protocol/cloudStates'

/**
 * Called when a vault's folder is there. Of images whose bytes the cloud lost with a backup, and which could not be read
 * then, the bytes are sent now.
 */
export async function sendLateBytes({ $deviceService }: WorkerContext, vaultId: string): Promise<void> {
  const { Images, vaultDatabases } = $deviceService
  const database = vaultDatabases.require(vaultId)
  const late = (await Images.table(vaultId).list()).filter(image => image.isOnDisk && !image.remoteUri)
  const states = await readCloudStates(database, Images.tableName, idsOf(late))
  const owed = [...states.values()].filter(state => isInCloud(state) && !state.owed)
  if (owed.length === 0) return
  await storeCloudStates(
    database,
    owed.map(state => ({ ...state, owed: ['dataStamp'] })),
  )
  database.sync.fetchSoon()
}
