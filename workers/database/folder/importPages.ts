import { EntityType } from '@/shared/constants'
import { announcePages, endAnnouncement, withoutText } from './announcePages'
import type { PageFile } from './findChanges'
import type { ImportTools } from './ImportTools'
import { inLanes, makeChunks } from './inLanes'
import { convertTexts, readPages, toRecord, type ReadPage, type StoredPages } from './readPages'
import { fromDevice } from './saveOptions'

const lanes = Math.min(globalThis.navigator?.hardwareConcurrency || 4, 8)

/** A transaction costs as much as many records in it. */
const STORED_AT_ONCE = 250

/**
 * Brings the pages of files in the vault into its database. Of many pages all are shown first, so that the user can
 * look around; their texts, which take long to convert, follow.
 */
export async function importPages(tools: ImportTools, pages: PageFile[]): Promise<void> {
  const isLarge = pages.length > tools.batchSize
  if (isLarge) {
    tools.loader.start()
    prepareConverters(tools)
  }
  // Pages link to each other, so all must be known before the first is converted.
  const newPages = pages.filter(page => !page.stored)
  await indexPages(tools, newPages)
  const announced = isLarge ? await announcePages(tools, newPages) : []
  try {
    await inLanes(makeChunks(pages, STORED_AT_ONCE), lanes, chunk => importChunk(tools, chunk))
  } finally {
    endAnnouncement(tools, announced)
  }
}

/** They take a while to load; until they are needed, the pages are listed. */
function prepareConverters({ context, vault }: ImportTools): void {
  context.emit('utils', 'utils parse md to html', { vaultId: vault.id, entity: [] })
}

export async function indexPages({ context, vault }: ImportTools, pages: PageFile[]): Promise<void> {
  const vaultId = vault.id
  const entity = pages.map(({ id, entry }) => ({ id, vaultId, title: entry.name, filepath: entry.filepath }))
  await context.invoke('utils', 'utils index entity', { vaultId, type: EntityType.DOCUMENT, entity })
}

async function importChunk(tools: ImportTools, pages: PageFile[]): Promise<void> {
  const { Documents, Images } = tools.context.$deviceService
  const vaultId = tools.vault.id
  // What was saved here before the file is read has to be in it.
  await Documents.settleFiles(
    vaultId,
    pages.flatMap(page => (page.stored ? page.id : [])),
  )
  const stored = await listStoredPages(tools, pages)
  // When such a text can be written at last, the one that lies there is kept beside it.
  const unwritten = await Documents.listUnwritten(vaultId, [...stored.values()])
  const read = await readPages(
    tools,
    pages.filter(({ id }) => !unwritten.has(id)),
  )
  const isUnchanged = ({ page, file }: ReadPage) => stored.get(page.id)?.mdContent === file.content
  const changed = read.filter(page => !isUnchanged(page))
  const { html, images } = await convertTexts(tools, changed, stored)

  const records = changed.map((read, index) => toRecord(tools, read, html[index] ?? '', stored.get(read.page.id)))
  const headers = read.filter(isUnchanged).map(read => withoutText(toRecord(tools, read, '', stored.get(read.page.id))))
  if (images.length) await Images.saveBulk(vaultId, images, fromDevice)
  const areNew = pages.every(page => !page.stored)
  // A page that was edited since then is written over this file, which is kept beside it.
  const now = await listStoredPages(tools, pages)
  const isCurrent = ({ id }: { id: string }) => now.get(id)?.mdContent === stored.get(id)?.mdContent
  await Documents.saveBulk(vaultId, [...records, ...headers].filter(isCurrent), { ...fromDevice, areNew })
  Documents.expected.settle(read.map(({ page }) => page.id))
  tools.reporter.progress(pages.length)
}

/**
 * The pages that have a text already. Where only the file's header or its time changed, the content is left alone, for
 * it holds more than the file does; where the text changed, what no file can hold is kept from it.
 */
async function listStoredPages({ context, vault }: ImportTools, pages: PageFile[]): Promise<StoredPages> {
  const known = pages.flatMap(page => (page.stored ? page.id : []))
  const stored = known.length ? await context.$deviceService.Documents.listByIds(vault.id, known) : []
  return new Map(stored.map(page => [page.id, page]))
}
