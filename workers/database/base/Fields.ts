import { isEqual } from 'lodash-es'

/** What the base reads and sets of any record. */
export interface CommonFields {
  id: string
  vaultId?: string
  filepath?: string | null
  fileNumber?: number | null
  mdContent?: string
  status?: unknown
  createdAt?: string
  updatedAt?: string
  encryptionKey?: string | null
  encryptedData?: string | null
}

/** A record whole, or only the fields that change. */
export type Fields<Row> = Partial<Row> & { id: string }

/** Without the fields that are undefined: a save leaves these as they are stored. */
export function definedFields<Given extends object>(given: Given): Given {
  return Object.fromEntries(Object.entries(given).filter(([, value]) => value !== undefined)) as Given
}

/** A field that only the record's own repository knows by its type. */
export function fieldOf(record: object | null | undefined, name: string): unknown {
  return record && Reflect.get(record, name)
}

/** Empty for a record without one. */
export function bodyOf(record: object, contentKey: string): string {
  const body = fieldOf(record, contentKey)
  return typeof body === 'string' ? body : ''
}

export function pathOf(record: Partial<CommonFields> | null): string | null {
  return record?.filepath || null
}

export function fileNumberOf(record: Partial<CommonFields> | null): number | null {
  return record?.fileNumber ?? null
}

export function markdownOf(record: Partial<CommonFields> | null): string | undefined {
  return record?.mdContent
}

export function idsOf(records: readonly { id: string }[]): string[] {
  return records.map(({ id }) => id)
}

/** The cloud takes null for a field that is gone. */
export function isSame(value: unknown, other: unknown): boolean {
  return isEqual(value ?? null, other ?? null)
}

/** A record without a time that can be read counts as changed just now. */
export function timeOf(time: unknown): number {
  const instant = typeof time === 'number' || typeof time === 'string' ? new Date(time).getTime() : NaN
  return Number.isNaN(instant) ? Date.now() : instant
}
