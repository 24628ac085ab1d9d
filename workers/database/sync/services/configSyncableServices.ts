import type { CloudEntity } from '@/shared/bus/requests/cloud'
import { ChangeType } from '@/shared/records'
import type { BaseIndexedDB } from '../../base/BaseIndexedDB'
import type { WorkerContext } from '../../context'
import { isInCloud, readCloudStates } from '../protocol/cloudStates'
import { CloudWrapper } from '../protocol/CloudWrapper'
import { CONFLICT, isSuccess, reach } from '../protocol/replies'
import { keepUnsentVaults } from './keepUnsentVaults'
import { asSynced, type LocalChange, type SyncableService } from './SyncableService'

export function configSyncableServices(context: WorkerContext): SyncableService[] {
  const { Vaults, Users, AppSettings, RecoveryKeys, configDatabase, cloud } = context.$deviceService

  function describe<Row extends { id: string }>(eventName: string, entity: CloudEntity, table: BaseIndexedDB<Row>) {
    return {
      eventName,
      tableName: table.tableName,
      service: new CloudWrapper(context, entity),
      indexedDB: asSynced(table),
      isEncryptableInProtocol: false,
    }
  }

  /** Vaults that are on this device alone are not sent. */
  async function isVaultSent({ key, obj }: LocalChange): Promise<boolean> {
    if (obj) return obj['type'] === 'remote'
    const state = (await readCloudStates(configDatabase, Vaults.tableName, [key])).get(key)
    return isInCloud(state) || state?.lost !== undefined
  }

  /** With a vault goes all that is in it, so nobody may have written there since. */
  async function deleteVaultAgain(id: string, lastRevision: number): Promise<boolean> {
    const payload = { id, lastRevision }
    const request = { entity: 'vaults', payload, callerContext: 'deleteVaultAgain' } as const
    const reply = await reach(context.invoke('cloudService', 'cloud delete', request))
    // Only a pull tells the revision of this deletion, by which another backup would be noticed.
    cloud.fetchConfiguration()
    if (reply.status === CONFLICT) return false
    if (isSuccess(reply)) return true
    throw new Error(`The cloud answered ${reply.status} to the deletion of vault ${id}`)
  }

  return [
    // First, since encrypted vaults can only be opened with the account's keys.
    {
      ...describe('user', 'user', Users),
      ownFields: ['credentials', 'encryptionKey', 'encryptedData', 'heldKeys'],
      filter: ({ type }) => type === ChangeType.UPDATE,
      // An account never loses its keys. A backend that claims so could make devices send everything in the clear.
      takes: (stored, row) => Boolean(stored && row && (row['privateKeys'] || !stored['privateKeys'])),
      // What is in the cloud is sealed with the keys there. Those of this device open what it has (`AccountKeys`).
      prevails: (stored, row) =>
        Boolean(row['keySetId'] && stored['privateKeys']) && row['keySetId'] !== stored['keySetId'],
    },
    {
      ...describe('vault', 'vaults', Vaults),
      // Vaults that had a folder under an older version still name it as `formerFilepath`.
      ownFields: ['status', 'staysHere', 'formerFilepath'],
      filter: isVaultSent,
      // Only cloud vaults are encrypted, so the backend must not be able to change the kind of one.
      takes: (stored, row) => (row ? row['type'] === 'remote' : stored?.['type'] !== 'local'),
      deleteAgain: deleteVaultAgain,
      onRemoteDelete: ids => keepUnsentVaults(context, ids),
      onRemoteFetch: async ids => {
        await configDatabase.getActiveVault()
        for (const id of ids) void cloud.followVault(id)
      },
      onComplete: ({ key, type }) => {
        void cloud.followVault(key, { isNewInCloud: type === ChangeType.CREATE })
        return Promise.resolve()
      },
    },
    {
      ...describe('app-settings', 'app-settings', AppSettings),
      // Those that are here when somebody signs in may be another person's.
      prevails: (_stored, _row, { revision }) => revision === undefined,
    },
    describe('recovery-keys', 'recovery-keys', RecoveryKeys),
  ]
}
