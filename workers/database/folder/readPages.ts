import type { Image, StoredDocument } from '@/shared/records'
import {
  FileFailureCode,
  linesByKey,
  type FileMetadata,
  type VaultFileRead,
  type VaultFileRequest,
} from '@/shared/vaultFolder'
import type { Fields, ReadFile } from '../base/BaseIndexedDB'
import { withMergedImages } from '../sync/pull/followMergedImages'
import type { PageFile } from './findChanges'
import type { ImportTools } from './ImportTools'
import { makeChunks } from './Lanes'
import { reasonOf } from './skipReasons'

/**
 * Milliseconds. Each batch of texts waits for all before it. If one gave up, the import of the whole vault would end.
 */
const LONGEST_IMPORT = 3_600_000

export interface ReadPage {
  page: PageFile
  file: VaultFileRead
}

/** By their ids. */
export type StoredPages = Map<string, StoredDocument>

/** Files that cannot be read are left out and named in the import's report. */
export async function readPages({ loader, reporter, batchSize }: ImportTools, pages: PageFile[]): Promise<ReadPage[]> {
  const batches = makeChunks(pages.map(toRequest), batchSize)
  const answers = (await Promise.all(batches.map(requests => loader.readBatch(requests)))).flat()
  return pages.flatMap((page, index) => {
    const file = answers[index]
    if (file && !file.failure) return [{ page, file }]
    // That a file was deleted in the meantime is reported by the watcher.
    if (file?.failure?.code !== FileFailureCode.MISSING) {
      reporter.skip({ id: page.id, filepath: page.entry.filepath, reason: reasonOf(file?.failure) })
    }
    return []
  })
}

function toRequest({ entry, id }: PageFile): VaultFileRequest {
  return { filepath: entry.filepath, id, order: entry.order }
}

/** The HTML of the texts in their order, and the records of the images that they show for the first time. */
export async function convertTexts(
  { context, vault, batchSize }: ImportTools,
  pages: ReadPage[],
  stored: StoredPages = new Map(),
): Promise<{ html: string[]; images: Image[] }> {
  const records = pages.map(({ page, file }) => ({
    id: page.id,
    vaultId: vault.id,
    filepath: file.filepath,
    content: file.content,
    storedContent: stored.get(page.id)?.content,
  }))
  const converted = await Promise.all(
    makeChunks(records, batchSize).map(entity =>
      context.invoke('utils', 'utils import md', { vaultId: vault.id, entity }, undefined, LONGEST_IMPORT),
    ),
  )
  const texts = converted.flatMap(({ html }) => html)
  const database = context.$deviceService.vaultDatabases.require(vault.id)
  const html = vault.type === 'remote' ? await withMergedImages(database, texts) : texts
  return { html, images: converted.flatMap(({ images }) => images) }
}

/** The record of a page as its file has it. What a file cannot hold stays as it is stored. */
export function toRecord(
  { context }: ImportTools,
  { page, file }: ReadPage,
  content: string,
  stored?: StoredDocument,
): Fields<StoredDocument> {
  const read: ReadFile = {
    id: page.id,
    // A title can have signs that a file's name cannot have.
    name: stored?.title ?? page.entry.title ?? page.entry.name,
    parentId: page.parentId,
    content,
    mdContent: file.content,
    filepath: file.filepath,
    kind: file.kind,
    metadata: {
      ...file.metadata,
      ...(stored && datesInWords(file.metadata.yamlHeader, stored)),
      order: stored?.order ?? file.metadata.order,
      dailyDoc: stored ? stored.dailyDoc : file.metadata.dailyDoc,
      createdAt: stored?.createdAt ?? file.metadata.createdAt,
    },
  }
  const record = context.$deviceService.Documents.deserializeWriterEntity(read)
  // The file of an archived day stays among the others, so only the record knows.
  return { ...record, archived: stored?.archived ?? record.archived }
}

/**
 * A header may say "start: tomorrow". This keeps meaning the day that it meant when it was first read, however often
 * other programs save the file.
 */
function datesInWords(header: FileMetadata['yamlHeader'], stored: StoredDocument): Partial<StoredDocument> {
  const [now, before] = [header, stored.yamlHeader].map(lines => linesByKey(typeof lines === 'string' ? lines : ''))
  const isKept = (key: string) => {
    const line = now?.get(key)
    return line !== undefined && line === before?.get(key) && !/\d{4}-\d\d?-\d/.test(line)
  }
  return { ...(isKept('start') && { start: stored.start }), ...(isKept('end') && { end: stored.end }) }
}

export function withoutText(record: Fields<StoredDocument>): Fields<StoredDocument> {
  const { content: _content, mdContent: _mdContent, ...fields } = record
  return fields
}
