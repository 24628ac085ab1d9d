import type { RecordReader } from '../RecordReader'

/** What the base reads and sets of any record. */
export interface StoredFields {
  id: string
  vaultId?: string
  filepath?: string | null
  mdContent?: string
  status?: unknown
  createdAt?: string
  updatedAt?: string
  encryptionKey?: string | null
  encryptedData?: string | null
  [field: string]: unknown
}

/** A record on its way into the table. */
export interface Draft {
  id: string
  /** What is stored, as it is and opened; null for a new record. */
  read: StoredFields | null
  stored: StoredFields | null
  /** What tells how the record is called and what it says. */
  given: StoredFields
  /** What will be set. */
  fields: StoredFields
  /** The record as its file still has it, when that is not what is stored; null when there is no file yet. */
  onDisk?: StoredFields | null
  /** The file stays where it is, whatever the record is called. */
  keepsPath?: boolean
  /** Nobody looked whether the record is stored: it may be added, but must not replace one. */
  isUnchecked?: boolean
}

/** Lays what is given over what is stored. When that cannot be read, the save must fail: it would replace the record. */
export async function draftRecords<Row extends { id: string }>(
  repository: RecordReader<Row>,
  vaultId: string,
  given: StoredFields[],
  isUnchecked = false,
): Promise<Draft[]> {
  const ids = isUnchecked ? [] : given.map(({ id }) => id)
  const { read, stored } = await readStored(repository, vaultId, ids)
  return given.map(record => {
    const before = stored.get(record.id) ?? null
    const fields = { ...repository.mergeFields(record as never, before as Row | null) } as StoredFields
    if (vaultId) fields.vaultId = vaultId
    fields.createdAt ??= before?.createdAt ?? new Date().toISOString()
    // By its time a file is known to be as old as its record.
    if (!before) fields.updatedAt ??= fields.createdAt
    return { id: record.id, read: read.get(record.id) ?? null, stored: before, given: record, fields, isUnchecked }
  })
}

export async function readStored<Row extends { id: string }>(
  repository: RecordReader<Row>,
  vaultId: string,
  ids: string[],
): Promise<{ read: Map<string, StoredFields>; stored: Map<string, StoredFields> }> {
  if (ids.length === 0) return { read: new Map(), stored: new Map() }
  const lastWritten =
    ids.length === 1 ? repository.database(vaultId).lastWritten<Row>(repository.tableName, ids[0]!) : null
  const rows = lastWritten ? [lastWritten] : await repository.table(vaultId).getExisting(ids)
  const opened = await repository.open(vaultId, rows)
  if (opened.length !== rows.length) throw new Error(`Records of ${repository.tableName} could not be opened`)
  return { read: byId(rows), stored: byId(opened) }
}

/** The whole record as it will be. */
export function wholeRecord({ stored, fields }: Draft): StoredFields {
  return { ...stored, ...fields }
}

/** Integrations keep theirs inside `data`. */
export function sealedTextOf(record: StoredFields | null | undefined): string | null | undefined {
  return record?.encryptedData ?? (record?.data as StoredFields | null | undefined)?.encryptedData
}

/** A field that is undefined was not meant to be set. */
export function definedFields(given: { id: string }): StoredFields {
  const entries = Object.entries(given).filter(([, value]) => value !== undefined)
  return Object.fromEntries(entries) as unknown as StoredFields
}

function byId(rows: { id: string }[]): Map<string, StoredFields> {
  return new Map(rows.map(row => [row.id, row as StoredFields]))
}
