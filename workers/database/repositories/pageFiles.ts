import { PageStatus } from '@/shared/constants'
import { deserializeTaskDateObject, isValidDate, serializeTaskDateObject } from '@/shared/dates'
import { isRecord } from '@/shared/isRecord'
import type { StoredDateObject, StoredDocument } from '@/shared/records'
import { isInArchive, type FileMetadata } from '@/shared/vaultFolder'
import type { Fields, ReadFile } from '../base/BaseIndexedDB'

/**
 * The page's own keys of its file's front matter. All are always there, null where unset: what the page has dropped
 * must leave the file too. What another program keeps under one of them stays until the page has a use for the key.
 */
export function toPageMetadata(page: StoredDocument): FileMetadata {
  const keys = Object.entries(ownMetadata(page))
  return Object.fromEntries(keys.map(([key, value]) => [key, value ?? page.yamlHeader?.[key] ?? null]))
}

/**
 * The page that a file holds. Anyone can write files: only the keys of pages are taken over, everything else stays in
 * `yamlHeader`. A key that is gone from the file is unset.
 */
export function readPageFile(file: ReadFile): Fields<StoredDocument> {
  const { id, name, content, mdContent, filepath, parentId, metadata } = file
  const { pinned, pinOrder, pageStatus, icon, properties, template, order, dailyDoc, yamlHeader } = metadata
  const page = {
    id,
    title: name,
    content,
    mdContent,
    filepath,
    projectId: parentId ?? null,
    archived: isInArchive(filepath),
    start: readStoredDate(metadata.start),
    end: readStoredDate(metadata.end),
    pinned: pinned === true,
    pinOrder: typeof pinOrder === 'number' ? pinOrder : null,
    pageStatus: Object.values(PageStatus).find(status => status === pageStatus) ?? null,
    icon: readText(icon) ?? null,
    properties: isRecord(properties) ? properties : null,
    template: template === true,
    order: typeof order === 'number' ? order : undefined,
    dailyDoc: readText(dailyDoc) ?? null,
    createdAt: readText(metadata.createdAt),
    updatedAt: readText(metadata.updatedAt),
  }
  return Object.assign(page, { yamlHeader: isRecord(yamlHeader) ? withoutTaken(yamlHeader, page) : null })
}

function withoutTaken(header: Record<string, unknown>, page: Partial<StoredDocument>): Record<string, unknown> {
  const own = ownMetadata(page)
  return Object.fromEntries(Object.entries(header).filter(([key]) => !Object.hasOwn(own, key) || own[key] === null))
}

function ownMetadata(page: Partial<StoredDocument>): FileMetadata {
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

function readText(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined
}
