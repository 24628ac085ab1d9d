import type { LocalConfig } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

/** Settings of a vault that stay on this device. */
export class LocalConfigIndexedDB extends BaseIndexedDB<LocalConfig> {
  override readonly tableName = '_config'
  override entity = 'vaultConfig'
}
