import { partition, sortBy } from 'lodash-es'
import { EntityType } from '@/shared/constants'
import { toDayKey } from '@/shared/dates/days'
import { createFileId } from '@/shared/vaultFolder'
import { Announcement } from './Announcement'
import { CopiedTasks } from './CopiedTasks'
import type { PageFile } from './findChanges'
import type { ImportTools } from './ImportTools'
import { inLanes, Lanes, makeChunks } from './Lanes'
import { keepOnePageADay } from './keepOnePageADay'
import { PromisedIds } from './PromisedIds'
import { convertTexts, readPages, toRecord, type ReadPage } from './readPages'
import { idsOf } from '../base/Fields'
import { fromDevice } from '../base/saveOptions'
import { joinBegunDays } from '../repositories/joinPages'
import { updatePages } from './updatePages'

/**
 * Pages in one transaction. Every transaction has a price of its own, so a few large ones are faster than many small
 * ones.
 */
const STORED_AT_ONCE = 150

/**
 * Batches at the same time: enough to keep the reading, converting and storing busy. With more of them, a page that the
 * person saves would have to wait longer.
 */
const UNDER_WAY = 5

/** New pages in one message to the window, which draws its lists anew for each message. */
const LISTED_AT_ONCE = 3 * STORED_AT_ONCE

/** Brings the pages of files in the vault into its database. */
export async function importPages(tools: ImportTools, pages: PageFile[]): Promise<void> {
  if (pages.length > tools.batchSize) tools.loader.start()
  const [storedPages, newPages] = partition(pages, page => page.stored)
  const { Documents } = tools.context.$deviceService
  const promised = await PromisedIds.read(Documents.database(tools.vault.id))
  // New pages first, since the changed ones may link to them.
  if (newPages.length === 0) tools.reporter.named()
  else await Documents.expected.during(tools.vault.id, () => addPages(tools, newPages, promised))
  if (promised.paths.length > 0) {
    await joinBegunDays({ context: tools.context, vaultId: tools.vault.id }, promised.paths.flatMap(dayOfFile))
    await promised.end()
  }
  await inLanes(makeChunks(storedPages, STORED_AT_ONCE), UNDER_WAY, chunk => updatePages(tools, chunk))
}

function dayOfFile(path: string): string[] {
  return /[\\/](\d{4}-\d\d-\d\d)\.\w+$/.exec(path)?.slice(1) ?? []
}

/** Makes the converters load. That takes a while, and can be done while the folder is listed. */
export function prepareConverters({ context, vault }: ImportTools): void {
  context.emit('utils', 'utils parse md to html', { vaultId: vault.id, entity: [] })
}

export async function indexPages({ context, vault }: ImportTools, pages: PageFile[]): Promise<void> {
  const vaultId = vault.id
  const entity = pages.map(page => toHead(vaultId, page))
  await context.invoke('utils', 'utils index entity', { vaultId, type: EntityType.DOCUMENT, entity })
}

function toHead(vaultId: string, { id, entry }: PageFile) {
  return { id, vaultId, title: entry.title ?? entry.name, filepath: entry.filepath }
}

async function addPages(tools: ImportTools, files: PageFile[], promised: PromisedIds): Promise<void> {
  const { id: vaultId } = tools.vault
  const { Documents } = tools.context.$deviceService
  // The window opens with today's page. Who writes there before its file is read would begin a second one.
  const today = toDayKey(new Date())
  const pages = await promised.promise(sortBy(files, ({ entry }) => entry.name !== today))
  Documents.indexes
    .expect(pages.map(page => toHead(vaultId, page)))
    .then(() => tools.reporter.named())
    .catch((error: unknown) => console.warn('The search does not know yet which pages are imported', error))
  // Pages link to each other, so all must be known before the first is converted.
  await indexPages(tools, pages)
  const copiedTasks = new CopiedTasks(tools)
  try {
    await readAhead(tools, pages, async read => {
      await storeNewPages(tools, read, copiedTasks)
      promised.strikeOut(read.map(({ page }) => page))
    })
  } finally {
    const stored = new Set(await Documents.table(vaultId).listKeys())
    const missing = pages.flatMap(({ id }) => (stored.has(id) ? [] : id))
    Documents.indexes.giveUp(vaultId, missing)
  }
}

/**
 * Reads the files as fast as they come, and shows the pages of a large import at once, so that the person can look
 * around. Their texts, which take long to convert and to store, follow behind.
 */
async function readAhead(
  tools: ImportTools,
  pages: PageFile[],
  store: (read: ReadPage[]) => Promise<void>,
): Promise<void> {
  const announcement = new Announcement(tools)
  const storing = new Lanes(UNDER_WAY)
  const reading = inLanes(makeChunks(pages, LISTED_AT_ONCE), 2, async chunk => {
    if (storing.hasFailed) return
    const read = await readPages(tools, chunk)
    tools.reporter.progress(chunk.length - read.length)
    if (pages.length > tools.batchSize) announcement.add(read)
    for (const batch of makeChunks(read, STORED_AT_ONCE)) storing.add(() => store(batch))
  })
  try {
    await reading.finally(() => storing.finish())
  } finally {
    announcement.end()
  }
}

async function storeNewPages(tools: ImportTools, pages: ReadPage[], copiedTasks: CopiedTasks): Promise<void> {
  const { Documents, Images } = tools.context.$deviceService
  const { html, images } = await convertTexts(tools, pages)
  const shown = await Images.storeShown(tools.vault.id, images, html)
  const contents = await copiedTasks.separate(pages, shown)
  const { pathHistory } = tools.context.$deviceService.vaultDatabases.require(tools.vault.id)
  const records = pages.map((read, index) => ({
    ...toRecord(tools, read, contents[index] ?? ''),
    ...pathHistory.restore(read.page.id),
  }))
  await keepOnePageADay(tools, records)
  const saved = await Documents.saveBulk(tools.vault.id, records, { ...fromDevice, areNew: true })
  const added = idsOf(saved.filter(({ filepath }) => filepath))
  Documents.expected.settle(added)
  tools.reporter.progress(added.length)
  const refused = pages.filter(({ page }) => !added.includes(page.id))
  if (refused.length > 0) await storeRefused(tools, refused, copiedTasks)
}

/**
 * A page may have got its file where one of these lies. Its words are not in the text that was read, so it reads the file
 * itself. Or a page has the id by now that the file was promised, and a file of its own.
 */
async function storeRefused(tools: ImportTools, pages: ReadPage[], copiedTasks: CopiedTasks): Promise<void> {
  const paths = pages.map(({ page }) => page.entry.filepath)
  const holders = await tools.context.$deviceService.Documents.listByFilepath(tools.vault.id, paths)
  const idsByPath = new Map(holders.map(({ id, filepath }) => [filepath, id]))
  const held = pages.flatMap(({ page }) => {
    const id = idsByPath.get(page.entry.filepath)
    return id ? { ...page, id } : []
  })
  await updatePages(tools, held)
  const others = pages.filter(({ page }) => !idsByPath.has(page.entry.filepath))
  const anew = others.map(({ page, file }) => ({ page: { ...page, id: createFileId() }, file }))
  if (anew.length > 0) await storeNewPages(tools, anew, copiedTasks)
}
