import type { CommonFields, Fields } from '../Fields'

/** A record on its way into the table. */
export interface Draft<Row> {
  id: string
  /** The stored record, as it was read and decrypted. Both are null for a new one. */
  read: (Row & CommonFields) | null
  stored: (Row & CommonFields) | null
  /** The fields from which its path and its markdown are made. */
  given: Fields<Row> & CommonFields
  /** The fields that will be stored. */
  fields: Fields<Row> & CommonFields
  /** Markdown that says the same as the body, made by another device. What it spells differently is spelled so here. */
  spelling?: string
  /** Markdown of all that was joined in the body. It names the files of pictures that are still to come. */
  joinedTexts?: readonly string[]
  /** The record as its file has it by now, in its stored form, if another program has changed that. */
  onDisk?: CommonFields
  /** The file keeps its path, also under another title. */
  keepsPath?: boolean
}

/** A draft that changes nothing yet. */
export function draftOf<Row extends { id: string }>(read: Row, stored: Row): Draft<Row> {
  return { id: stored.id, read, stored, given: onlyId(stored), fields: onlyId(stored) }
}

/** The whole record as it will be stored. */
export function wholeRecord<Row>({ stored, fields }: Pick<Draft<Row>, 'stored' | 'fields'>): Row & CommonFields {
  return { ...stored, ...fields } as Row & CommonFields
}

/** Integrations keep theirs inside `data`. */
export function sealedTextOf(
  record: (CommonFields & { data?: Partial<CommonFields> | null }) | null | undefined,
): string | undefined {
  return record?.encryptedData ?? record?.data?.encryptedData ?? undefined
}

export function sealedKeyOf(record: CommonFields & { data?: Partial<CommonFields> | null }): string | null | undefined {
  return record.encryptionKey ?? record.data?.encryptionKey
}

function onlyId<Row extends { id: string }>({ id }: Row): Fields<Row> {
  const nothing: Partial<Row> = {}
  return { ...nothing, id }
}
