import { deserializeTaskDateObject, serializeTaskDateObject } from '@/shared/dates/dateObjects'
import type { Document, StoredDateObject, StoredDocument } from '@/shared/records'
import type { Change } from '../records/changes'

/**
 * A page as the window holds it; its markdown is the database's own matter. What is new comes before the stored
 * fields: only then do all pages get one shape, and lists of thousands are read many times as fast.
 */
export function readStoredPage(stored: Document<StoredDateObject> | Document): Document {
  const page = {
    content: undefined,
    status: undefined,
    mdContent: undefined,
    awaitsText: undefined,
    start: null,
    end: null,
    ...stored,
  }
  page.status = 'created'
  page.mdContent = undefined
  page.start = deserializeTaskDateObject(stored.start)
  page.end = deserializeTaskDateObject(stored.end)
  return page as Document
}

/** Only the given fields: the database keeps the others, and moves the file when a title is among them. */
export function toStoredFields(change: Change<Document>): Change<StoredDocument> {
  const {
    updateId: _updateId,
    mdContent: _mdContent,
    status: _status,
    awaitsText: _awaitsText,
    start,
    end,
    ...fields
  } = change
  const stored: Change<StoredDocument> = fields
  if ('end' in change) stored.end = serializeTaskDateObject(end)
  if ('start' in change) {
    stored.start = serializeTaskDateObject(start)
    stored.end ??= null
    if (!start) stored.sequence = crypto.randomUUID()
  }
  return stored
}
