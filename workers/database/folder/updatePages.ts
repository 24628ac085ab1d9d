import type { StoredDocument } from '@/shared/records'
import type { PageFile } from './findChanges'
import type { ImportTools } from './ImportTools'
import { convertTexts, readPages, toRecord, withoutText, type ReadPage, type StoredPages } from './readPages'
import { fromDevice } from './saveOptions'

/** A page that is still being changed after so many is written over its file, which is kept beside it. */
const ATTEMPTS = 4

/** Brings what others made of files into their pages. A page that changes here meanwhile starts over. */
export async function updatePages(tools: ImportTools, pages: PageFile[]): Promise<void> {
  let waiting = pages
  for (let attempt = 1; attempt <= ATTEMPTS && waiting.length > 0; attempt++) {
    waiting = await tryToUpdate(tools, waiting, attempt === ATTEMPTS)
  }
  tools.reporter.progress(pages.length)
}

/** Answers the pages that have to wait. */
async function tryToUpdate(tools: ImportTools, pages: PageFile[], isLastAttempt: boolean): Promise<PageFile[]> {
  const { Documents, Images } = tools.context.$deviceService
  const vaultId = tools.vault.id
  const ids = pages.map(({ id }) => id)
  await Documents.files.settle(vaultId, ids)
  const stored: StoredPages = new Map((await Documents.listByIds(vaultId, ids)).map(page => [page.id, page]))
  // Only now: a file says something of its page when all that is stored has been written into it.
  const owed = isLastAttempt
    ? await Documents.files.listUnwritten(vaultId, [...stored.values()])
    : await Documents.files.listOwed(vaultId)

  const present = pages.flatMap(page => atPresentPlace(page, stored.get(page.id)) ?? [])
  const read = await readPages(
    tools,
    present.filter(({ id }) => !owed.has(id)),
  )
  const storedOf = ({ page }: ReadPage) => stored.get(page.id)!
  const changed = read.filter(page => storedOf(page).mdContent !== page.file.content)
  // The content is left alone, for it holds more than the file does.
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

/** The page may have been moved here since its file was listed, or deleted. */
function atPresentPlace(page: PageFile, stored: StoredDocument | undefined): PageFile | null {
  if (!stored?.filepath) return null
  if (stored.filepath === page.entry.filepath) return page
  return { ...page, entry: { ...page.entry, filepath: stored.filepath }, parentId: stored.projectId ?? null }
}
