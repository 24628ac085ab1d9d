import { mostExcepted, type Start } from '@/shared/cloud/contract'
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
  /** How far a pull has come that broke off. */
  reached?: Reached
  /** The backend's last start that this device knows of, and the highest revision that its pulls have brought. */
  start?: number
  lastRevision?: number
  /** The first revisions of later starts in which it has written since then. */
  writtenIn?: number[]
  /** All starts that are known, in their order. */
  starts?: Start[]
  migrations: string[]
  services: string[]
}

/** Each write gives its row a new revision, the highest of all. So the next pull can go on from here, however much later. */
interface Reached {
  /** Of each table: the last revision that is stored here. */
  revisions: Record<string, number>
  /** The folders that the stored rows name (`moveOrphansUp`). */
  parentIds: string[]
}

/** Has the next pull bring everything. */
export function forgetPulls(context: SyncContext): void {
  Object.assign(context, { lastFetchTimestamp: NEVER, ownRevisions: {}, reached: undefined })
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
export function listSeenRevisions({ lastRevision = 0, ownRevisions = {}, writtenIn = [] }: SyncContext): number[] {
  const own = Object.values(ownRevisions).flatMap(runs => runs.map(([, last]) => last))
  return [lastRevision, ...[...own, ...writtenIn].slice(-mostExcepted)]
}

/**
 * Called before anything is stored that has such a revision. Otherwise a device that is killed then would not notice that
 * a backup has taken it away.
 */
export async function noteSeen(context: SyncContext, revision: number): Promise<void> {
  if (revision <= (context.lastRevision ?? 0)) return
  context.lastRevision = revision
  await context.save()
}

/** The same for a row that this device has written. What its pulls have brought from earlier starts can be lost by then. */
export async function noteWritten(context: SyncContext, start: number): Promise<void> {
  const { lastRevision = 0, writtenIn = [] } = context
  if (start <= lastRevision || writtenIn.includes(start)) return
  context.writtenIn = [...writtenIn, start]
  await context.save()
}

/**
 * Whether a revision led to a later one, so that whoever has the later one has seen it. Each start of the backend gives
 * revisions beyond all before, and goes on from the last one that its data had: a backup may have taken its place.
 */
export function ledTo(
  { starts = [] }: SyncContext,
  revision: number,
  later: { revision: number; start: number },
): boolean {
  if (!starts.some(([first]) => first === later.start)) return false
  for (let last = later.revision; revision <= last;) {
    const [first, before] = starts.findLast(([first]) => first <= last) ?? [0, 0]
    if (revision >= first) return true
    last = before
  }
  return false
}

export function noteOwnRevision(context: SyncContext, table: string, revision: number): void {
  const runs = ((context.ownRevisions ??= {})[table] ??= [])
  const before = runs.findLast(([, last]) => last === revision - 1)
  if (before) before[1] = revision
  else if (runs.length < mostExcepted) runs.push([revision, revision])
}
