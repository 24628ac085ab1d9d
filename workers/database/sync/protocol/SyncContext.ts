import { mostExcepted } from '@/shared/cloud/contract'
import type { PersistedContext } from '../engine/ISyncProtocol'

export const NEVER = 1

/** What the protocol remembers of the cloud from one connection to the next. */
export interface SyncContext extends PersistedContext {
  /** The time of the last pull by the backend's clock. Everything that was written before is here. */
  lastFetchTimestamp?: number
  /** Of each table's last push. */
  lastSyncTimestamp: Record<string, number>
  /** The revisions that this device itself has written since its last pull, by table. The next pull leaves them out. */
  ownRevisions?: Record<string, [first: number, last: number][]>
  /** The backend's last start that this device knows of, and the highest revision that the pulls since have brought. */
  start?: number
  lastRevision?: number
  migrations: string[]
  services: string[]
}

export async function prepareContext(context: PersistedContext, tables: string[]): Promise<SyncContext> {
  const stored: { nodeID: number; lastSyncTimestamp?: number | Record<string, number>; migrations?: string[] } = context
  // Earlier versions stored one time for all tables.
  const { lastSyncTimestamp: times = NEVER, migrations = [] } = stored
  const lastSyncTimestamp = typeof times === 'number' ? Object.fromEntries(tables.map(table => [table, times])) : times
  const prepared = Object.assign(context, { lastSyncTimestamp, migrations, services: tables })
  await prepared.save()
  return prepared
}

/** Never in the future, where a device with a wrong clock may have put it. */
export function lastPushOf({ lastSyncTimestamp }: SyncContext, table: string): number {
  return Math.min(lastSyncTimestamp[table] ?? NEVER, Date.now())
}

/** Including those that this device has written since its last pull: the highest of each run. */
export function listSeenRevisions({ lastRevision = 0, ownRevisions = {} }: SyncContext): number[] {
  const own = Object.values(ownRevisions).flatMap(runs => runs.map(([, last]) => last))
  return [lastRevision, ...own.slice(-mostExcepted)]
}

export function noteOwnRevision(context: SyncContext, table: string, revision: number): void {
  const runs = ((context.ownRevisions ??= {})[table] ??= [])
  const before = runs.findLast(([, last]) => last === revision - 1)
  if (before) before[1] = revision
  else if (runs.length < mostExcepted) runs.push([revision, revision])
}
