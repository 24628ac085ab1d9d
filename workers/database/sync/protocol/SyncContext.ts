import { mostExcepted } from '@/shared/cloud/contract'
import type { PersistedContext } from '../engine/ISyncProtocol'

export const NEVER = 1

/** What the protocol remembers of the cloud from one connection to the next. */
export interface SyncContext extends PersistedContext {
  /** By the backend's clock: everything written before has been applied here. */
  lastFetchTimestamp?: number
  /** Of each table's last push. */
  lastSyncTimestamp: Record<string, number>
  /** By table, the runs of revisions that this device has written since its last pull, which need not bring them back. */
  ownRevisions?: Record<string, [first: number, last: number][]>
  migrations: string[]
  services: string[]
}

export async function prepareContext(context: PersistedContext, tables: string[]): Promise<SyncContext> {
  const stored: { nodeID: number; lastSyncTimestamp?: number | Record<string, number>; migrations?: string[] } = context
  // It used to be one time for all tables.
  const { lastSyncTimestamp: times = NEVER, migrations = [] } = stored
  const lastSyncTimestamp = typeof times === 'number' ? Object.fromEntries(tables.map(table => [table, times])) : times
  const prepared = Object.assign(context, { lastSyncTimestamp, migrations, services: tables })
  await prepared.save()
  return prepared
}

/** A record from a device whose clock runs ahead may have put it into the future. */
export function lastPushOf({ lastSyncTimestamp }: SyncContext, table: string): number {
  return Math.min(lastSyncTimestamp[table] ?? NEVER, Date.now())
}

export function noteOwnRevision(context: SyncContext, table: string, revision: number): void {
  const runs = ((context.ownRevisions ??= {})[table] ??= [])
  const before = runs.findLast(([, last]) => last === revision - 1)
  if (before) before[1] = revision
  else if (runs.length < mostExcepted) runs.push([revision, revision])
}
