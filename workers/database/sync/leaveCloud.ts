import type { LeavingOutcome } from '@/shared/bus/requests/database'
import { TOLD_TO_ALL } from '@/shared/records'
import type { WorkerContext } from '../context'
import { isInCloud, readCloudStates, storeCloudStates } from './protocol/cloudStates'
import { CONFLICT, isSuccess } from './protocol/replies'

/** If another device writes into the vault in the meantime, it starts over, at most so often. */
const ATTEMPTS = 5

/**
 * Deletes the vault in the cloud, so that it is on this device alone. What other devices wrote has to be here first, so
 * this needs an account and a connection. A deletion that is sent later would also delete what they write until then.
 */
export async function leaveCloud(context: WorkerContext, vaultId: string): Promise<LeavingOutcome> {
  const { Vaults, account, cloud, configDatabase } = context.$deviceService
  if ((await Vaults.retrieve('', vaultId))?.type !== 'remote') return 'left'
  // The vault may just be on its way into the cloud.
  await configDatabase.sync.settled()
  const state = (await readCloudStates(configDatabase, Vaults.tableName, [vaultId])).get(vaultId)
  if (isInCloud(state)) {
    const isSignedIn = async () => Boolean((await account.getUser())?.credentials)
    if (!(await isSignedIn())) return 'signed out'
    const outcome = await deleteInCloud(context, vaultId)
    if (outcome !== 'left') return (await isSignedIn()) ? outcome : 'signed out'
  }

  await keepHere(context, vaultId)
  if (state) await storeCloudStates(configDatabase, [{ ...state, revision: null, owed: undefined }])
  // Brings the revision of the deletion, by which this device notices when a backup without it is put back.
  cloud.fetchConfiguration()
  return 'left'
}

/** Makes a vault that is no longer in the cloud one of this device. */
export async function keepHere(context: WorkerContext, vaultId: string): Promise<void> {
  const { Vaults, Images } = context.$deviceService
  await Images.bytes.forgetCloud(vaultId)
  await Vaults.save('', { id: vaultId, type: 'local', staysHere: null }, { clientId: TOLD_TO_ALL })
}

async function deleteInCloud(context: WorkerContext, vaultId: string): Promise<LeavingOutcome> {
  const { Vaults, Images, vaultDatabases } = context.$deviceService
  const { sync } = vaultDatabases.require(vaultId)
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    const unchangedSince = await sync.catchUp()
    if (!unchangedSince) return 'unreachable'
    await Images.bytes.copyFromCloud(vaultId)

    // Should the answer be lost, the next pull says that the vault was deleted. This mark then keeps it here.
    await Vaults.save('', { id: vaultId, staysHere: true })
    const callerContext = 'leaveCloud'
    const payload = { id: vaultId, unchangedSince }
    const answer = await context.invoke('cloudService', 'cloud delete', { entity: 'vaults', payload, callerContext })
    const { status = -1 } = answer ?? {}
    if (isSuccess({ status })) return 'left'
    if (status === -1) return 'unreachable'
    await Vaults.save('', { id: vaultId, staysHere: null })
    if (status !== CONFLICT) return 'unreachable'
  }
  return 'changed meanwhile'
}
