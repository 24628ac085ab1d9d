import type { LocalConfig } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'

/** They say when the host reminds of tasks and events. */
const reminderSettings = ['tasksInCalendarConfig', 'defaultCalendar']

/** Settings of a vault that stay on this device. */
export class LocalConfigIndexedDB extends BaseIndexedDB<LocalConfig> {
  override readonly tableName = '_config'
  override entity = 'vaultConfig'

  override async postprocessEntity(vaultId: string, settings: LocalConfig[]): Promise<void> {
    if (settings.some(({ id }) => reminderSettings.includes(id))) await this.tellHost(vaultId)
  }

  async tellHost(vaultId: string): Promise<void> {
    if (!this.isDesktop) return
    const change = await this.listForHost(vaultId)
    this.context.emit('deviceService', 'notification:updateLocalConfig', { vaultId, change })
  }

  /** The reminders that were chosen for the vault, maybe on another device, stand before those that are stored here. */
  async listForHost(vaultId: string): Promise<LocalConfig[]> {
    const chosen = Object.entries(this.vault(vaultId)?.preferences?.reminders ?? {})
    return [...chosen.map(([id, defaultReminders]) => ({ id, defaultReminders })), ...(await this.list(vaultId))]
  }
}
