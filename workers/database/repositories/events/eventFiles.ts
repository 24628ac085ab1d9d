import { serializeTaskDateObject } from '@/shared/dates'
import type { StoredEvent } from '@/shared/records'
import type { FileMetadata } from '@/shared/vaultFolder'
import type { Fields, ReadFile } from '../../base/BaseIndexedDB'

const plainKeys = [
  'recurrence',
  'recurringEventId',
  'attendees',
  'attachments',
  'calendarId',
  'location',
  'source',
  'integrationId',
  'integrationType',
  'colorId',
  'linkedDocumentId',
] as const satisfies (keyof StoredEvent)[]

/** The front matter of an event's file. Keys without a value are null, so that they are removed from the file. */
export function toEventMetadata(event: StoredEvent): FileMetadata {
  const dates = { start: serializeTaskDateObject(event.start), end: serializeTaskDateObject(event.end) }
  return { ...dates, ...Object.fromEntries(plainKeys.map(key => [key, event[key] ?? null])) }
}

export function readEventFile({ id, name, content, mdContent, filepath, metadata }: ReadFile): Fields<StoredEvent> {
  const known = Object.fromEntries(plainKeys.map(key => [key, metadata[key]])) as Partial<StoredEvent>
  const { start, end } = metadata as Pick<StoredEvent, 'start' | 'end'>
  const dates = { start: serializeTaskDateObject(start), end: serializeTaskDateObject(end) }
  return { ...known, ...dates, id, summary: name, description: content, mdContent, filepath } as Fields<StoredEvent>
}
