import { ConfigRepository } from './ConfigRepository'

export interface RecoveryKey {
  id: string
  [field: string]: unknown
}

export class RecoveryKeysIndexedDB extends ConfigRepository<RecoveryKey> {
  override readonly tableName = 'recoveryKeys'
  override entity = 'recoveryKeys'
}
