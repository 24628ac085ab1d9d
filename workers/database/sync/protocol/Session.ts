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
  /** What others refer to comes first. */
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
  /** By `recordKey`: changes that the cloud would not take. They are owed, and wait for the next connection. */
  givenUp: Set<string>
  /** The names of what the cloud does not take for its size, until the person has been told. */
  tooLarge: string[]
}
