export const ChangeType = { CREATE: 1, UPDATE: 2, DELETE: 3 } as const
export type ChangeType = (typeof ChangeType)[keyof typeof ChangeType]

/**
 * Who wrote a change: a client's id, "device" (the vault folder), "importer", `TOLD_TO_ALL` or the number of the
 * sync node through which it came.
 */
export type ChangeSource = string | number | null

/** A window is told of all changes but its own. Of one with this source each is told, also the one that asked for it. */
export const TOLD_TO_ALL = '*'

/** One committed change of a synced database. */
export interface ChangeRecord<Row = Record<string, unknown>> {
  rev?: number
  source: ChangeSource
  table: string
  key: string
  type: ChangeType
  /** The record as stored; null after a deletion. */
  obj: Row | null
  /** The changed fields of an update, by path. */
  mods?: Record<string, unknown> | null
  oldObj?: Row | null
}

/** How the database worker saves or deletes; every operation has its own defaults. */
export interface SaveOptions {
  writeToDevice?: boolean
  postprocess?: boolean
  updatedAt?: boolean | string
  encrypt?: boolean
  keepStatus?: boolean
  /** They are added, and never replace a record: where one has the id or the path, nothing but the id is answered. */
  areNew?: boolean
  clientId?: ChangeSource
}

export type QueryOperator = 'eq' | 'neq' | 'lt' | 'gt'
/** One condition a field; all must hold. "eq" and "neq" with a list test membership. */
export type DatabaseQuery = Record<string, Partial<Record<QueryOperator, unknown>>>

/** All that is said of a record for which the other side has chosen a place. */
export function isPathAlone(record: object): boolean {
  return Object.keys(record).every(field => field === 'id' || field === 'filepath')
}
