import { DatagramType } from '@/shared/encryption/DatagramType'
import type { StoredTask } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'
import { createFieldEncryption } from '../sealing/createFieldEncryption'

/** Tasks of older vaults, which had records of their own. Today a task stands in its page. */
export class TasksIndexedDB extends BaseIndexedDB<StoredTask> {
  override readonly tableName = 'tasks'
  override entity = 'tasks'
  override encryption = createFieldEncryption(this.context, DatagramType.TASK)
}
