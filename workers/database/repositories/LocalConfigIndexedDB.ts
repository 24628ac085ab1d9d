import type { LocalConfig } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

/** They say when the host reminds of tasks and events. */
const reminderSettings = ['tasksInCalendarConfig', 'defaultCalendar']

/** Settings of a vault that stay on this device. */
export class LocalConfigIndexedDB extends BaseIndexedDB<LocalConfig> {
  override readonly tableName = '_config'
  override entity = 'vaultConfig'

  override async postprocessEntity(vaultId: string, settings: LocalConfig[]): Promise<void> {
    if (!this.isDesktop || !settings.some(({ id }) => reminderSettings.includes(id))) return
    const change = await this.list(vaultId)
    this.context.emit('deviceService', 'notification:updateLocalConfig', { vaultId, change })
  }
}
