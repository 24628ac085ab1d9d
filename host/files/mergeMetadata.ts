import { isDeepStrictEqual } from 'node:util'
import { isRecord } from '@/shared/isRecord'
import type { FileMetadata } from '@/shared/vaultFolder'
import type { Mapping } from './frontMatter'

/** What travels with a record but has another place than the front matter, or none in the file. */
const notInTheHeader = ['id', 'sequence', 'createdAt', 'updatedAt', 'dailyDoc', 'yamlHeader']

/**
 * The header that a file gets: what stands in it, with the record's keys over it. A key that the record holds as null
 * goes; keys of others stay as they are, empty or not.
 */
export function createMetadata(header: Mapping, ...records: (FileMetadata | undefined)[]): Mapping {
  const keys = new Map(Object.entries(header))
  for (const record of records) {
    for (const [key, value] of Object.entries(record ?? {})) {
      if (value === undefined || notInTheHeader.includes(key)) continue
      if (value === null) keys.delete(key)
      else keys.set(key, withoutEmptyKeys(value))
    }
  }
  return Object.fromEntries(keys)
}

/** Only what a change really sets: someone else may have changed the other keys in the meantime. */
export function changedKeys(record: FileMetadata, before: FileMetadata | undefined): FileMetadata {
  const changes = Object.entries(record).filter(([key, value]) => !isDeepStrictEqual(value, before?.[key]))
  return Object.fromEntries(changes)
}

/** Nested mappings are merged key by key; every other value, lists included, is replaced by the later one. */
export function customMerge(...mappings: (Mapping | null | undefined)[]): Mapping {
  const merged = new Map<string, unknown>()
  for (const mapping of mappings) {
    for (const [key, value] of Object.entries(mapping ?? {})) {
      const before = merged.get(key)
      if (value !== undefined) merged.set(key, isRecord(before) && isRecord(value) ? customMerge(before, value) : value)
    }
  }
  return Object.fromEntries(merged)
}

function withoutEmptyKeys(value: unknown): unknown {
  if (!isRecord(value)) return value
  const kept = Object.entries(value).filter(([, entry]) => entry !== null && entry !== undefined)
  return Object.fromEntries(kept.map(([key, entry]) => [key, withoutEmptyKeys(entry)]))
}
