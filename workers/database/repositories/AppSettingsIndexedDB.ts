import { ConfigRepository } from './ConfigRepository'

export interface AppSetting {
  id: string
  [field: string]: unknown
}

export class AppSettingsIndexedDB extends ConfigRepository<AppSetting> {
  override readonly tableName = 'appSettings'
  override entity = 'appSettings'
}
