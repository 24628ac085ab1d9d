import type { LeavingOutcome } from '@/shared/bus/requests/database'
import type { WorkerContext } from '../context'
import { isInCloud, readCloudStates, storeCloudStates } from '../sync/protocol/cloudStates'
import { CONFLICT, isSuccess } from '../sync/protocol/replies'

/** So often in a row somebody may write elsewhere while the vault leaves. */
const ATTEMPTS = 5

/**
 * The vault is deleted in the cloud, and stays on this device alone. What others wrote has to be here first, so it needs
 * an account and a line: a deletion that is owed would also take what they write until it is sent.
 */
export async function leaveCloud(context: WorkerContext, vaultId: string): Promise<LeavingOutcome> {
  const { Vaults, account, configDatabase } = context.$deviceService
  if ((await Vaults.retrieve('', vaultId))?.type !== 'remote') return 'left'
  // The vault may be on its way there.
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
  return 'left'
}

/** The vault is no longer in the cloud. */
export async function keepHere(context: WorkerContext, vaultId: string): Promise<void> {
  const { Vaults, Images } = context.$deviceService
  await Images.bytes.forgetCloud(vaultId)
  await Vaults.save('', { id: vaultId, type: 'local', staysHere: null }, { clientId: '*' })
}

async function deleteInCloud(context: WorkerContext, vaultId: string): Promise<LeavingOutcome> {
  const { Vaults, Images, vaultDatabases } = context.$deviceService
  const { sync } = vaultDatabases.require(vaultId)
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    const unchangedSince = await sync.catchUp()
    if (!unchangedSince) return 'unreachable'
    await Images.bytes.takeFromCloud(vaultId)

    // Should the answer be lost, a pull will say that the vault was deleted.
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
