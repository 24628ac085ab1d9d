import { EntityType } from '@/shared/constants'
import type { StoredDocument } from '@/shared/records'
import type { Fields } from '../base/BaseIndexedDB'
import type { PageFile } from './findChanges'
import type { ImportTools } from './ImportTools'
import { inLanes, makeChunks } from './inLanes'
import { convertTexts, readHeaders, readPages, toRecord, type ReadPage, type StoredTexts } from './readPages'
import { fromDevice } from './saveOptions'

const lanes = Math.min(globalThis.navigator?.hardwareConcurrency || 4, 8)

/** A transaction costs as much as many records in it. */
const LISTED_AT_ONCE = 1000
const CONVERTED_AT_ONCE = 200

/**
 * Brings the pages of files in the vault into its database. Of many pages all are listed first, so that the user can
 * look around; their texts, which take long to convert, follow.
 */
export async function importPages(tools: ImportTools, pages: PageFile[]): Promise<void> {
  const isLarge = pages.length > tools.batchSize
  const listed = new Set(isLarge ? pages.filter(page => !page.stored) : [])

  if (isLarge) tools.loader.start()
  // Pages link to each other, so all must be known before the first is converted.
  await indexPages(tools, pages)
  await inLanes(makeChunks([...listed], LISTED_AT_ONCE), 2, chunk => listPages(tools, chunk))
  await inLanes(makeChunks(pages, CONVERTED_AT_ONCE), lanes, async chunk => {
    await importTexts(tools, chunk, listed)
    tools.reporter.progress(chunk.length)
  })
}

export async function indexPages({ context, vault }: ImportTools, pages: PageFile[]): Promise<void> {
  const vaultId = vault.id
  const entity = pages.map(({ id, title, entry }) => ({ id, vaultId, title, filepath: entry.filepath }))
  await context.invoke('utils', 'utils index entity', { vaultId, type: EntityType.DOCUMENT, entity })
}

/** A listed page has the empty text for its content, which no written page has: its own is still to come. */
async function listPages(tools: ImportTools, pages: PageFile[]): Promise<void> {
  const records = (await readHeaders(tools, pages)).map(page => withoutText(toRecord(tools, page, '')))
  const listed = records.map(record => ({ ...record, content: '' }))
  await tools.context.$deviceService.Documents.saveBulk(tools.vault.id, listed, fromDevice)
}

async function importTexts(tools: ImportTools, pages: PageFile[], listed: Set<PageFile>): Promise<void> {
  const { Documents, Images } = tools.context.$deviceService
  const vaultId = tools.vault.id
  const read = await readPages(tools, pages)
  const stored = await listStoredTexts(tools, read)
  const isUnchanged = ({ page, file }: ReadPage) => stored.get(page.id)?.mdContent === file.content
  const changed = read.filter(page => !isUnchanged(page))
  const { html, images } = await convertTexts(tools, changed, stored)

  const records = changed.map((page, index) => {
    const record = toRecord(tools, page, html[index] ?? '')
    return listed.has(page.page) ? onlyText(record) : record
  })
  const headers = read.filter(isUnchanged).map(page => withoutText(toRecord(tools, page, '')))
  if (images.length) await Images.saveBulk(vaultId, images, fromDevice)
  await Documents.saveBulk(vaultId, [...records, ...headers], fromDevice)
}

/**
 * The pages that have a text already. Where only the file's header or its time changed, the content is left alone, for
 * it holds more than the file does; where the text changed, what no file can hold is kept from it.
 */
async function listStoredTexts({ context, vault }: ImportTools, read: ReadPage[]): Promise<StoredTexts> {
  const known = read.filter(({ page }) => page.stored?.hasText)
  if (!known.length) return new Map()
  const stored = await context.$deviceService.Documents.listByIds(
    vault.id,
    known.map(({ page }) => page.id),
  )
  return new Map(stored.map(page => [page.id, page]))
}

/** What the user has changed of a listed page in the meantime stays. */
function onlyText({ id, content, mdContent }: Fields<StoredDocument>): Fields<StoredDocument> {
  return { id, content, mdContent }
}

function withoutText(record: Fields<StoredDocument>): Fields<StoredDocument> {
  const { content: _content, mdContent: _mdContent, ...fields } = record
  return fields
}
