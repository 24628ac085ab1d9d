import type { FileOwner } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import { FILE_STATES, FOLDER_STATE } from '../databases/vaultSchema'
import type { SyncNode } from '../layer/changeLog/SyncNode'
import type { Database } from '../layer/Database'
import { CHANGES, SYNC_NODES } from '../layer/schema'
import { recordKey } from '../sync/changeSets/readChangesSince'
import { readCloudStates } from '../sync/protocol/cloudStates'

interface Row {
  id: typeof KEY
  /** A name that it has given itself. */
  database: string
  /** The state of the database that the host's list is of. */
  noted?: string
}

const KEY = 'owners'

/** What the host remembers of a vault's files, seen from a database that has found them again. */
export interface KnownOwners {
  /** By the ids of their records. */
  files: Map<string, FileOwner>
  /**
   * Those whose records were deleted since. A record that is merely missing does not count: what is in its file may
   * exist nowhere else.
   */
  deletedIds: Set<string>
  /** This database has made the list, so its pages have had all that velnor wrote in their files. */
  isOwn: boolean
}

/**
 * Has the host remember to which records the vault's files belong. Called from time to time, and before a vault gives up
 * its folder or loses its database.
 */
export async function noteOwners(context: WorkerContext, vaultId: string): Promise<void> {
  const { Documents, Projects, Images, vaultDatabases } = context.$deviceService
  const database = Documents.database(vaultId)
  const row = (await database.table<Row>(FOLDER_STATE).get(KEY)) ?? { id: KEY, database: crypto.randomUUID() }
  const state = await stateOf(database)
  if (row.noted === state) return
  const [pages, folders, images, unsent] = await Promise.all([
    Documents.table(vaultId).listIndexed(FILE_STATES),
    Projects.table(vaultId).list(),
    Images.table(vaultId).list(),
    vaultDatabases.require(vaultId).sync.listUnsent(),
  ])
  const unsentKeys = new Set(unsent)
  const owners = [
    ...pages.map(({ key, value }): FileOwner => {
      const [filepath, updatedAt] = value as [string, string]
      const isUnsent = unsentKeys.has(recordKey({ table: Documents.tableName, key: key as string }))
      return { id: key as string, filepath, updatedAt, ...(isUnsent && { isUnsent }) }
    }),
    ...[...folders, ...images].flatMap(({ id, filepath, updatedAt }) => (filepath ? { id, filepath, updatedAt } : [])),
  ]
  if (owners.length === 0) return
  const keep = (kept: Row) =>
    database.write([FOLDER_STATE], {}, transaction => transaction.table<Row>(FOLDER_STATE).put(kept))
  await keep(row)
  const list = { database: row.database, owners }
  const { payload: isWhole } = await context.invoke('deviceService', 'vault:noteOwners', { id: vaultId, list })
  if (isWhole) await keep({ ...row, noted: state })
}

/** Another one after each change, and whenever the cloud has got some. */
function stateOf(database: Database): Promise<string> {
  return database.read([CHANGES, SYNC_NODES], async transaction => {
    const clouds = await transaction.table<SyncNode>(SYNC_NODES).listByIndex('type', ['remote'])
    return JSON.stringify([await transaction.table(CHANGES).highestKey(), clouds.map(({ myRevision }) => myRevision)])
  })
}

export async function readOwners(context: WorkerContext, vaultId: string): Promise<KnownOwners> {
  const { payload: list } = await context.invoke('deviceService', 'vault:listOwners', { id: vaultId })
  const files = new Map((list?.owners ?? []).map(owner => [owner.id, owner]))
  const { Documents, Projects, Images } = context.$deviceService
  const database = Documents.database(vaultId)
  const tables = [Documents, Projects, Images].map(({ tableName }) => tableName)
  const stored = new Set((await Promise.all(tables.map(name => database.table(name).listKeys()))).flat())
  const missing = [...files.keys()].filter(id => !stored.has(id))
  // This database had these records, so they were deleted in it.
  const row = await database.table<Row>(FOLDER_STATE).get(KEY)
  const isOwn = Boolean(list && list.database === row?.database)
  if (isOwn) return { files, deletedIds: new Set(missing), isOwn }

  const states = await Promise.all(tables.map(name => readCloudStates(database, name, missing)))
  const isDeleted = (id: string) => states.some(ofTable => ofTable.get(id)?.revision === null)
  return { files, deletedIds: new Set(missing.filter(isDeleted)), isOwn }
}
