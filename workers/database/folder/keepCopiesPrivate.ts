import { publicationOf, withdrawn } from '@/shared/publication'
import type { StoredDocument } from '@/shared/records'
import type { Fields } from '../base/BaseIndexedDB'
import { isAlike } from '../base/isAlike'
import type { ImportTools } from './ImportTools'
import type { StoredPages } from './readPages'

/**
 * What is new in a published folder is published with it. But another program can bring back the file of a page that
 * somebody has withdrawn, or copy it. That stays as private as the page.
 */
export async function keepCopiesPrivate(tools: ImportTools, records: Fields<StoredDocument>[]): Promise<void> {
  const { context, vault } = tools
  const { Projects, vaultDatabases } = context.$deviceService
  const { pathHistory } = vaultDatabases.require(vault.id)
  for (const record of records) if (pathHistory.wasWithdrawn(record.filepath ?? '')) record.sharing = 'withdrawn'

  if (vault.type === 'local') return
  const folderIds = [...new Set(records.flatMap(({ projectId }) => projectId ?? []))]
  const addresses = await Promise.all(folderIds.map(id => Projects.addressOf(vault.id, id)))
  const published = new Set(folderIds.filter((_id, index) => addresses[index]))
  const added = records.filter(({ projectId, mdContent }) => mdContent && published.has(projectId ?? ''))
  for (const record of await listCopies(tools, added)) record.sharing = 'withdrawn'
}

/** Ends the publication of a page whose file another program has replaced with that of a page that somebody has withdrawn. */
export async function withdrawReplaced(
  tools: ImportTools,
  records: Fields<StoredDocument>[],
  stored: StoredPages,
): Promise<void> {
  const replaced = records.filter(({ id, mdContent }) => {
    const page = stored.get(id)
    return page && mdContent && publicationOf(page).address && !isAlike(page.mdContent ?? '', mdContent)
  })
  for (const record of await listCopies(tools, replaced)) Object.assign(record, withdrawn)
}

/** Those that say what a withdrawn page says. */
async function listCopies(
  { context, vault }: ImportTools,
  records: Fields<StoredDocument>[],
): Promise<Fields<StoredDocument>[]> {
  if (records.length === 0) return []
  const isWithdrawn = (page: StoredDocument) => publicationOf(page).decision === 'withdrawn'
  const pages = await context.$deviceService.Documents.list(vault.id, undefined, isWithdrawn)
  return records.filter(record => pages.some(page => page.mdContent && isAlike(page.mdContent, record.mdContent!)))
}
