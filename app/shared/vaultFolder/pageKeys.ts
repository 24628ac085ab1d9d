import { PageStatus } from '../constants'
import { deserializeTaskDateObject, isValidDate, serializeTaskDateObject } from '../dates'
import { isRecord } from '../isRecord'
import type { StoredDateObject, StoredDocument } from '../records'

/** What a page keeps in the front matter of its file. */
type PageFields = Pick<
  StoredDocument,
  'start' | 'end' | 'pinned' | 'pinOrder' | 'pageStatus' | 'icon' | 'properties' | 'template'
>

/** Anyone can write files: a value that a page has no use for is another program's own business. */
export function readPageFields(metadata: Record<string, unknown>): Required<PageFields> {
  const { pinned, pinOrder, pageStatus, icon, properties, template } = metadata
  return {
    start: readStoredDate(metadata.start),
    end: readStoredDate(metadata.end),
    pinned: pinned === true,
    pinOrder: typeof pinOrder === 'number' ? pinOrder : null,
    pageStatus: Object.values(PageStatus).find(status => status === pageStatus) ?? null,
    icon: typeof icon === 'string' && icon ? icon : null,
    properties: isRecord(properties) ? properties : null,
    template: template === true,
  }
}

/** The page's own keys. All are always there, null where unset: what the page has dropped must leave the file too. */
export function toPageKeys(page: PageFields): Record<keyof PageFields, unknown> {
  const { start, end, pinned, pinOrder, pageStatus, icon, properties, template } = page
  return {
    start: start ?? null,
    end: (start && end) ?? null,
    pinned: pinned || null,
    pinOrder: pinned ? (pinOrder ?? null) : null,
    pageStatus: pageStatus ?? null,
    icon: icon ?? null,
    properties: properties ?? null,
    template: template || null,
  }
}

function readStoredDate(value: unknown): StoredDateObject | null {
  if (!isRecord(value)) return null
  const read = deserializeTaskDateObject(value)
  return isValidDate(read?.date ?? read?.dateTime) ? serializeTaskDateObject(read) : null
}
