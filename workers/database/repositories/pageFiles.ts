import type { StoredDocument } from '@/shared/records'
import { isInArchive, readPageFields } from '@/shared/vaultFolder'
import type { Fields, ReadFile } from '../base/BaseIndexedDB'

/**
 * The page that a file holds. Anyone can write files, so only the keys that belong to pages are read from the header,
 * and everything else stays in its text. A key that is gone from the file is unset.
 */
export function readPageFile(file: ReadFile): Fields<StoredDocument> {
  const { id, name, content, mdContent, filepath, parentId, metadata } = file
  const { order, dailyDoc, yamlHeader } = metadata
  return {
    ...readPageFields(metadata),
    id,
    title: name,
    content,
    mdContent,
    filepath,
    projectId: parentId ?? null,
    archived: isInArchive(filepath),
    order: typeof order === 'number' ? order : undefined,
    dailyDoc: readText(dailyDoc) ?? null,
    createdAt: readText(metadata.createdAt),
    updatedAt: readText(metadata.updatedAt),
    yamlHeader: readText(yamlHeader) ?? null,
  }
}

function readText(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined
}
