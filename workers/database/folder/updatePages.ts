import type { StoredDocument } from '@/shared/records'
import type { PageFile } from './findChanges'
import type { ImportTools } from './ImportTools'
import { convertTexts, readPages, toRecord, withoutText, type ReadPage, type StoredPages } from './readPages'
import { fromDevice } from '../base/saveOptions'

/** What is still being changed after so many attempts comes in when the file is written (`DocumentsIndexedDB.takeIn`). */
const ATTEMPTS = 4

/**
 * Reads files that other programs have changed into their pages. A page that is changed here in the meantime is tried
 * again.
 */
export async function updatePages(tools: ImportTools, pages: PageFile[]): Promise<void> {
  const { pace } = tools.context.$deviceService.Documents.files
  for (const { id } of pages) pace.renew(`${tools.vault.id}/${id}`)
  // Both texts are joined when the page is written.
  let waiting = pages.filter(({ id }) => !pace.isWaiting(`${tools.vault.id}/${id}`))
  for (let attempt = 1; attempt <= ATTEMPTS && waiting.length > 0; attempt++) {
    waiting = await tryToUpdate(tools, waiting, attempt === ATTEMPTS)
  }
  tools.reporter.progress(pages.length)
}

/** Answers the pages that have to be tried again. */
async function tryToUpdate(tools: ImportTools, pages: PageFile[], isLastAttempt: boolean): Promise<PageFile[]> {
  const { Documents, Images } = tools.context.$deviceService
  const vaultId = tools.vault.id
  const ids = pages.map(({ id }) => id)
  await Documents.files.settle(vaultId, ids)
  const stored: StoredPages = new Map((await Documents.listByIds(vaultId, ids)).map(page => [page.id, page]))
  // Read after the pages: the file of a page that still has something to be written lacks its latest changes, and must
  // not replace them.
  const owed = isLastAttempt
    ? await Documents.files.listUnwritten(vaultId, [...stored.values()])
    : await Documents.files.listOwed(vaultId)

  const present = pages.flatMap(page => atPresentPath(page, stored.get(page.id)) ?? [])
  const read = await readPages(
    tools,
    present.filter(({ id }) => !owed.has(id)),
  )
  const storedOf = ({ page }: ReadPage) => stored.get(page.id)!
  // A page that was made empty has no markdown yet.
  const textOf = ({ content, mdContent = content }: StoredDocument) => mdContent
  const changed = read.filter(page => tools.readsAnew || textOf(storedOf(page)) !== page.file.content)
  // The text is the same, so the page's content stays: it can hold more than the file does.
  const touched = read.filter(
    page => !changed.includes(page) && storedOf(page).updatedAt !== page.file.metadata.updatedAt,
  )
  const { html, images } = await convertTexts(tools, changed, stored)
  const contents = await Images.storeShown(vaultId, images, html)
  const records = [
    ...changed.map((page, index) => toRecord(tools, page, contents[index] ?? '', storedOf(page))),
    ...touched.map(page => withoutText(toRecord(tools, page, '', storedOf(page)))),
  ]

  const changes = records.map(record => ({ ...record, replaces: stored.get(record.id) }))
  const saved = await Documents.saveBulk(vaultId, changes, fromDevice)
  const refused = new Set(saved.filter(page => !page.filepath).map(({ id }) => id))
  return present.filter(({ id }) => owed.has(id) || refused.has(id))
}

/**
 * The page with its present path, since it may have been moved here after its folder was listed. Null when it was
 * deleted.
 */
function atPresentPath(page: PageFile, stored: StoredDocument | undefined): PageFile | null {
  if (!stored?.filepath) return null
  if (stored.filepath === page.entry.filepath) return page
  return { ...page, entry: { ...page.entry, filepath: stored.filepath }, parentId: stored.projectId ?? null }
}
