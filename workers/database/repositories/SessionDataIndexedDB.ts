import { ConfigRepository } from './ConfigRepository'

/** What unlocks the user's keys at the next start. */
export interface SessionData {
  id: string
  sessionKey?: unknown
  [field: string]: unknown
}

export class SessionDataIndexedDB extends ConfigRepository<SessionData> {
  override readonly tableName = '_sessionData'

  async clear(): Promise<void> {
    await this.database().write([this.tableName], {}, async transaction => {
      const table = transaction.table<SessionData>(this.tableName)
      await table.deleteMany((await table.list()).map(({ id }) => id))
    })
  }
}
