import type { FileOwner } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import { FILE_STATES, FOLDER_STATE } from '../databases/vaultSchema'
import type { Database } from '../layer/Database'
import { recordKey } from '../sync/changeSets/readChangesSince'
import { readCloudStates } from '../sync/protocol/cloudStates'

interface Row {
  id: typeof KEY
  database: string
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
  const database = (await readName(Documents.database(vaultId))) ?? (await giveName(Documents.database(vaultId)))
  await context.invoke('deviceService', 'vault:noteOwners', { id: vaultId, list: { database, owners } })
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
  const isOwn = Boolean(list && list.database === (await readName(database)))
  if (isOwn) return { files, deletedIds: new Set(missing), isOwn }

  const states = await Promise.all(tables.map(name => readCloudStates(database, name, missing)))
  const isDeleted = (id: string) => states.some(ofTable => ofTable.get(id)?.revision === null)
  return { files, deletedIds: new Set(missing.filter(isDeleted)), isOwn }
}

async function readName(database: Database): Promise<string | undefined> {
  return (await database.table<Row>(FOLDER_STATE).get(KEY))?.database
}

async function giveName(database: Database): Promise<string> {
  const row: Row = { id: KEY, database: crypto.randomUUID() }
  await database.write([FOLDER_STATE], {}, transaction => transaction.table<Row>(FOLDER_STATE).put(row))
  return row.database
}
