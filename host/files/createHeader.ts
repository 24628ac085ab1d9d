import { isDeepStrictEqual } from 'node:util'
import { isRecord } from '@/shared/isRecord'
import { readPageFields, toPageKeys, type FileMetadata } from '@/shared/vaultFolder'
import { editHeader } from './editHeader'
import { readHeader, writeYaml, type Mapping } from './frontMatter'
import { deserializeMetadata } from './readHeader'

/** Fields of a record that its front matter does not hold: they are told by the file itself, or by nothing in it. */
const notInTheHeader = ['id', 'sequence', 'createdAt', 'updatedAt', 'dailyDoc', 'yamlHeader']

/**
 * Makes the front matter of a record's file. It starts from the lines that were read (`header`) and rewrites only the
 * keys that the record has changed. A value such as "start: tomorrow" means the day after `date`, the date of the file.
 */
export function createHeader(
  record: FileMetadata,
  date: string | undefined,
  header = headerLines(record.yamlHeader),
): string {
  const values = readHeader(header) ?? {}
  const read: Mapping = { ...values, ...toPageKeys(readPageFields(deserializeMetadata(values, date))) }
  const wanted = new Map(Object.entries(values))
  for (const [key, value] of Object.entries(record)) {
    if (value === undefined || notInTheHeader.includes(key)) continue
    const written = withoutEmptyKeys(value)
    if (isDeepStrictEqual(written, withoutEmptyKeys(read[key] ?? null))) continue
    if (value === null) wanted.delete(key)
    else wanted.set(key, isRecord(written) ? inFormOf(values[key], written) : written)
  }
  return editHeader(header, Object.fromEntries(wanted))
}

function headerLines(header: FileMetadata['yamlHeader']): string {
  return typeof header === 'string' ? header : writeYaml(header ?? {})
}

/** "start: 2026-05-01" stays in one line when the day changes, and does not become "start:" with a "date:" below it. */
function inFormOf(before: unknown, value: Mapping): unknown {
  return typeof before === 'string' && typeof value.date === 'string' ? value.date : value
}

function withoutEmptyKeys(value: unknown): unknown {
  if (!isRecord(value)) return value
  const kept = Object.entries(value).filter(([, entry]) => entry !== null && entry !== undefined)
  return Object.fromEntries(kept.map(([key, entry]) => [key, withoutEmptyKeys(entry)]))
}
