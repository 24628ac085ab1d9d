import type { Image } from '@/shared/records'
import { FileFailureCode, type VaultFileAnswer, type VaultFileRead, type VaultFileRequest } from '@/shared/vaultFolder'
import type { Fields, ReadFile } from '../base/BaseIndexedDB'
import type { StoredDocument } from '@/shared/records'
import type { PageFile } from './findChanges'
import type { ImportTools } from './ImportTools'
import { makeChunks } from './inLanes'

export interface ReadPage {
  page: PageFile
  file: VaultFileRead
}

/** By their ids. */
export type StoredPages = Map<string, StoredDocument>

/** What could not be read is left out, and shows up in the import's report. */
export async function readPages(tools: ImportTools, pages: PageFile[]): Promise<ReadPage[]> {
  const { reporter } = tools
  const answers = await readFiles(tools, pages.map(toRequest))
  return pages.flatMap((page, index) => {
    const file = answers[index]
    if (file && !file.failure) return [{ page, file }]
    // A file that has gone in the meantime is told by the watcher.
    if (file?.failure?.code !== FileFailureCode.MISSING) reporter.skip({ id: page.id, filepath: page.entry.filepath })
    return []
  })
}

/** The front matter is enough to list a page; a failure is left to whoever reads the text. */
export async function readHeaders(tools: ImportTools, pages: PageFile[]): Promise<ReadPage[]> {
  const requests = pages.map(page => ({ ...toRequest(page), headerOnly: true }))
  const answers = await readFiles(tools, requests)
  return pages.flatMap((page, index) => {
    const file = answers[index]
    return file && !file.failure ? [{ page, file }] : []
  })
}

async function readFiles({ loader, batchSize }: ImportTools, requests: VaultFileRequest[]): Promise<VaultFileAnswer[]> {
  const answers = await Promise.all(makeChunks(requests, batchSize).map(chunk => loader.readBatch(chunk)))
  return answers.flat()
}

function toRequest({ entry, id }: PageFile): VaultFileRequest {
  return { filepath: entry.filepath, id, order: entry.order }
}

/** The HTML of the texts in their order, and the records of the images that they show for the first time. */
export async function convertTexts(
  { context, vault }: ImportTools,
  pages: ReadPage[],
  stored: StoredPages = new Map(),
): Promise<{ html: string[]; images: Image[] }> {
  if (!pages.length) return { html: [], images: [] }
  const entity = pages.map(({ page, file }) => ({
    id: page.id,
    vaultId: vault.id,
    filepath: file.filepath,
    parentId: page.parentId,
    content: file.content,
    storedContent: stored.get(page.id)?.content,
  }))
  return context.invoke('utils', 'utils import md', { vaultId: vault.id, entity })
}

/** The record of a page as its file has it. What the file cannot say stays as it is stored. */
export function toRecord(
  { context }: ImportTools,
  { page, file }: ReadPage,
  content: string,
  stored?: StoredDocument,
): Fields<StoredDocument> {
  const read: ReadFile = {
    id: page.id,
    // A title can hold what a file's name cannot.
    name: stored?.title ?? page.entry.name,
    parentId: page.parentId,
    content,
    mdContent: file.content,
    filepath: file.filepath,
    kind: file.kind,
    metadata: {
      ...file.metadata,
      order: stored?.order ?? file.metadata.order,
      // Not every system can set a file's birth time.
      createdAt: stored?.createdAt ?? file.metadata.createdAt,
    },
  }
  return context.$deviceService.Documents.deserializeWriterEntity(read)
}
