import { deserializeTaskDateObject, serializeTaskDateObject } from '@/shared/dates/dateObjects'
import type { Document, StoredDocument } from '@/shared/records'
import type { Change } from '../records/changes'

/** A page as the window holds it. Its markdown is the database's own matter. */
export function readStoredPage({ mdContent: _mdContent, ...page }: StoredDocument | Document): Document {
  return {
    ...page,
    status: 'created',
    start: deserializeTaskDateObject(page.start),
    end: deserializeTaskDateObject(page.end),
  }
}

/** Only the given fields: the database keeps the others, and moves the file when a title is among them. */
export function toStoredFields(change: Change<Document>): Change<StoredDocument> {
  const { updateId: _updateId, mdContent: _mdContent, status: _status, start, end, ...fields } = change
  const stored: Change<StoredDocument> = fields
  if ('end' in change) stored.end = serializeTaskDateObject(end)
  if ('start' in change) {
    stored.start = serializeTaskDateObject(start)
    stored.end ??= null
    if (!start) stored.sequence = crypto.randomUUID()
  }
  return stored
}
