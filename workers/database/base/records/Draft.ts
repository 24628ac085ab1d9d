import type { CommonFields, Fields } from '../Fields'

/** A record on its way into the table. */
export interface Draft<Row> {
  id: string
  /** What is stored, as it is and opened; null for a new record. */
  read: (Row & CommonFields) | null
  stored: (Row & CommonFields) | null
  /** What tells how the record is called and what it says. */
  given: Fields<Row> & CommonFields
  /** What will be set. */
  fields: Fields<Row> & CommonFields
  /** The file stays where it is, whatever the record is called. */
  keepsPath?: boolean
  /** Nobody looked whether the record is stored: it may be added, but must not replace one. */
  isUnchecked?: boolean
}

/** A draft that changes nothing yet. */
export function draftOf<Row extends { id: string }>(read: Row, stored: Row): Draft<Row> {
  return { id: stored.id, read, stored, given: onlyId(stored), fields: onlyId(stored) }
}

/** The whole record as it will be. Whoever saves a new one gives all of it. */
export function wholeRecord<Row>({ stored, fields }: Pick<Draft<Row>, 'stored' | 'fields'>): Row & CommonFields {
  return { ...stored, ...fields } as Row & CommonFields
}

/** Integrations keep theirs inside `data`. */
export function sealedTextOf(
  record: (CommonFields & { data?: Partial<CommonFields> | null }) | null | undefined,
): string | undefined {
  return record?.encryptedData ?? record?.data?.encryptedData ?? undefined
}

function onlyId<Row extends { id: string }>({ id }: Row): Fields<Row> {
  const nothing: Partial<Row> = {}
  return { ...nothing, id }
}
