import type { IDBPDatabase, IDBPTransaction } from 'idb'

export interface TableSchema {
  /** By the field that is indexed. A row without the field is not in the index. */
  indexes?: Record<string, { unique?: boolean }>
  /** The field of the key, "id" if nothing is said. */
  key?: string
  /** The table gives new rows their keys, counting up. */
  countsKeys?: boolean
}

/** Rows to be added, by table. */
type NewRows = Record<string, object[]>

export interface DatabaseSchema {
  /** A decimal number with one place. */
  version: number
  tables: Record<string, TableSchema>
  /** What a new database starts with. */
  firstRows?: NewRows
  /** What an existing database gets when it is upgraded through a version; ascending. */
  upgrades?: { version: number; rows: NewRows }[]
}

export const CHANGES = '_changes'
export const SYNC_NODES = '_syncNodes'
export const NODE_MESSAGES = '_nodeMessages'
export const UNCOMMITTED_CHANGES = '_uncommittedChanges'

/** What every database keeps for itself: the change log, its readers, their messages and half-received changes. */
const bookkeepingTables: Record<string, TableSchema> = {
  [CHANGES]: { key: 'rev', countsKeys: true },
  [SYNC_NODES]: {
    countsKeys: true,
    indexes: { myRevision: {}, lastHeartBeat: {}, url: { unique: true }, isMaster: {}, type: {}, status: {} },
  },
  [NODE_MESSAGES]: { countsKeys: true, indexes: { destinationNode: {} } },
  [UNCOMMITTED_CHANGES]: { countsKeys: true, indexes: { node: {} } },
}

/** Only the changes of observed tables are recorded, and sent to other devices. */
export function isObserved(table: string): boolean {
  return !table.startsWith('_') && !table.startsWith('$')
}

/** The engine counts its versions in whole numbers. */
export function toEngineVersion(version: number): number {
  return Math.floor(version * 10 + 1e-6)
}

export function fromEngineVersion(version: number): number {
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
      if (!store.indexNames.contains(field)) store.createIndex(field, field, { unique: unique ?? false })
    }
  }

  for (const [name, rows] of newRows(schema, oldVersion)) {
    for (const row of rows) void transaction.objectStore(name).add(row)
  }
}

function newRows(schema: DatabaseSchema, oldVersion: number): [string, object[]][] {
  if (oldVersion === 0) return Object.entries(schema.firstRows ?? {})
  return (schema.upgrades ?? [])
    .filter(upgrade => toEngineVersion(upgrade.version) > oldVersion)
    .flatMap(upgrade => Object.entries(upgrade.rows))
}
