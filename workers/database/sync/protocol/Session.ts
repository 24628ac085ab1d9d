import type { WorkerContext } from '../../context'
import type { Database } from '../../layer/Database'
import type { ApplyIncoming } from '../engine/ISyncProtocol'
import type { SyncableService } from '../services/SyncableService'
import type { SyncProgressReporter } from '../SyncProgressReporter'
import type { LiveNews } from './LiveNews'
import type { SyncContext } from './SyncContext'

/** The tables of a database that a protocol syncs. */
export interface Synced {
  context: WorkerContext
  database: Database
  /** Empty for the configuration. */
  vaultId: string
  /** In the order in which they are sent: folders before the pages that refer to them. */
  services: SyncableService[]
  sendReporter: SyncProgressReporter
  loadReporter: SyncProgressReporter
  news: LiveNews
}

export function tablesOf({ services }: Pick<Synced, 'services'>): string[] {
  return services.map(({ tableName }) => tableName)
}

/** What pulling and pushing work with, for as long as one connection lasts. */
export interface Session extends Synced {
  syncContext: SyncContext
  applyIncoming: ApplyIncoming
  /** Aborted when the connection is over. */
  signal: AbortSignal
  /** Changes that the cloud refused, by `recordKey`. They are sent again by the next connection. */
  givenUp: Set<string>
  /** Names of pages and images that are too large for the cloud, until the person has been told. */
  tooLarge: string[]
}
