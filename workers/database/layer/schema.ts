import { unwrap, type IDBPDatabase, type IDBPTransaction } from 'idb'
import { Heads } from './Heads'

export interface TableSchema {
  /** By the field that is indexed, or several with commas between. A row without one of them is not in the index. */
  indexes?: Record<string, { unique?: boolean }>
  /** The field of the key, "id" if nothing is said. */
  key?: string
  /** The table gives new rows their keys, counting up. */
  countsKeys?: boolean
  /** For long rows: what is kept of each beside it, to be listed at once. Null where nothing may be. */
  headOf?: (row: object) => object | null
}

export interface DatabaseSchema {
  /** A decimal number with one place. */
  version: number
  tables: Record<string, TableSchema>
  /** The rows, by table, that a new database starts with (0), or that an upgrade from an older version adds. */
  newRows?: (storedVersion: number) => Record<string, object[]>
}

export const CHANGES = '_changes'
/** The table with the heads of another table's rows. */
export const headsOf = (table: string): string => `_heads/${table}`
export const SYNC_NODES = '_syncNodes'
export const NODE_MESSAGES = '_nodeMessages'

/** What every database keeps for itself: the change log, its readers and their messages. */
const bookkeepingTables: Record<string, TableSchema> = {
  [CHANGES]: { key: 'rev', countsKeys: true },
  [SYNC_NODES]: {
    countsKeys: true,
    // A tab with an earlier version of the application looks for "isMaster" and "lastHeartBeat".
    indexes: { myRevision: {}, lastHeartBeat: {}, url: { unique: true }, isMaster: {}, type: {}, status: {} },
  },
  [NODE_MESSAGES]: { countsKeys: true, indexes: { destinationNode: {} } },
}

/** Only the changes of observed tables are recorded, and sent to other devices. */
export function isObserved(table: string): boolean {
  return !table.startsWith('_') && !table.startsWith('$')
}

/** The engine counts its versions in whole numbers. */
export function toEngineVersion(version: number): number {
  return Math.floor(version * 10 + 1e-6)
}

function fromEngineVersion(version: number): number {
  return version / 10
}

export function applySchema(
  schema: DatabaseSchema,
  database: IDBPDatabase,
  oldVersion: number,
  transaction: IDBPTransaction<unknown, string[], 'versionchange'>,
): void {
  for (const [name, table] of Object.entries({ ...bookkeepingTables, ...schema.tables })) {
    const store = database.objectStoreNames.contains(name)
      ? transaction.objectStore(name)
      : database.createObjectStore(name, { keyPath: table.key ?? 'id', autoIncrement: table.countsKeys ?? false })
    for (const [field, { unique }] of Object.entries(table.indexes ?? {})) {
      const keyPath = field.includes(',') ? field.split(',') : field
      if (!store.indexNames.contains(field)) store.createIndex(field, keyPath, { unique: unique ?? false })
    }
    if (table.headOf && !database.objectStoreNames.contains(headsOf(name))) {
      const heads = database.createObjectStore(headsOf(name), { keyPath: table.key ?? 'id' })
      const [plainHeads, plainStore]: IDBObjectStore[] = [unwrap(heads), unwrap(store)]
      new Heads(plainHeads!, table.headOf).fillFrom(plainStore!)
    }
  }

  const rows = schema.newRows?.(fromEngineVersion(oldVersion)) ?? {}
  for (const [name, added] of Object.entries(rows)) {
    for (const row of added) void transaction.objectStore(name).add(row)
  }
}
