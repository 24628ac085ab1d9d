import { isDeepStrictEqual } from 'node:util'
import { isRecord } from '@/shared/isRecord'
import { readPageFields, toPageKeys, type FileMetadata } from '@/shared/vaultFolder'
import { editHeader } from './editHeader'
import { readHeader, writeYaml, type Mapping } from './frontMatter'
import { deserializeMetadata } from './readHeader'

/** What travels with a record but has another place than the front matter, or none in the file. */
const notInTheHeader = ['id', 'sequence', 'createdAt', 'updatedAt', 'dailyDoc', 'yamlHeader']

/**
 * The front matter of a record's file as far as the record knows it: the lines that were read, in which only those keys are
 * written anew that the record has changed. `date` is that of the file, from which dates in words count.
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

/** Where a day stands in one line, the next one does too. */
function inFormOf(before: unknown, value: Mapping): unknown {
  return typeof before === 'string' && typeof value.date === 'string' ? value.date : value
}

function withoutEmptyKeys(value: unknown): unknown {
  if (!isRecord(value)) return value
  const kept = Object.entries(value).filter(([, entry]) => entry !== null && entry !== undefined)
  return Object.fromEntries(kept.map(([key, entry]) => [key, withoutEmptyKeys(entry)]))
}
