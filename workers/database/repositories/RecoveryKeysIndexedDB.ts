import { ConfigRepository } from './ConfigRepository'

export interface RecoveryKey {
  id: string
  /** The account's key set, under the secret of a recovery file. */
  encryptedData: string
}

export class RecoveryKeysIndexedDB extends ConfigRepository<RecoveryKey> {
  override readonly tableName = 'recoveryKeys'
  override entity = 'recoveryKeys'
}
