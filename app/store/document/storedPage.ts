import { deserializeTaskDateObject, serializeTaskDateObject } from '@/shared/dates/dateObjects'
import type { Document, StoredDateObject, StoredDocument } from '@/shared/records'
import type { Change } from '../records/changes'

/**
 * Turns a stored page into the window's form: with dates in place of texts, and without the markdown, which only the
 * database needs. The first fields are named so that the browser's engine gives all pages the same layout. Lists of
 * thousands are then read many times as fast.
 */
export function readStoredPage(stored: Document<StoredDateObject> | Document): Document {
  const page = {
    content: undefined,
    found: undefined,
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

/**
 * Turns a change into its stored form. It names only the given fields: the database keeps the others, and renames the
 * file if there is a title among them.
 */
export function toStoredFields(change: Change<Document>): Change<StoredDocument> {
  const {
    updateId: _updateId,
    found: _found,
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
