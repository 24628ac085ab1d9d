import type { StoredTask } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

/** Tasks of older vaults, which had records of their own. Today a task stands in its page. */
export class TasksIndexedDB extends BaseIndexedDB<StoredTask> {
  override readonly tableName = 'tasks'
  override entity = 'tasks'
}
