import { BaseIndexedDB } from '../base/BaseIndexedDB'
import type { Database } from '../layer/Database'

/** A table of the configuration database, which belongs to no vault. The methods ignore the id of a vault. */
export abstract class ConfigRepository<Row extends { id: string }> extends BaseIndexedDB<Row> {
  override database(): Database {
    return this.context.$deviceService.configDatabase
  }

  override vault(): null {
    return null
  }

  override paths(): null {
    return null
  }

  override isShown(): boolean {
    return true
  }
}
