import { publicationOf } from '@/shared/publication'
import type { StoredDocument } from '@/shared/records'
import type { Fields } from '../base/BaseIndexedDB'
import type { ImportTools } from './ImportTools'

/**
 * Another program can copy the file of a page that somebody has withdrawn, and what is new in a published folder is
 * published with it. The copy stays as private as the page.
 */
export async function keepCopiesPrivate(
  { context, vault }: ImportTools,
  records: Fields<StoredDocument>[],
): Promise<void> {
  if (vault.type === 'local') return
  const { Documents, Projects } = context.$deviceService
  const folderIds = [...new Set(records.flatMap(({ projectId }) => projectId ?? []))]
  const addresses = await Promise.all(folderIds.map(id => Projects.addressOf(vault.id, id)))
  const published = new Set(folderIds.filter((_id, index) => addresses[index]))
  const added = records.filter(({ projectId, mdContent }) => mdContent && published.has(projectId ?? ''))
  if (added.length === 0) return

  const isWithdrawn = (page: StoredDocument) => publicationOf(page).decision === 'withdrawn'
  const texts = new Set((await Documents.list(vault.id, undefined, isWithdrawn)).map(({ mdContent }) => mdContent))
  for (const record of added) if (texts.has(record.mdContent)) record.sharing = 'withdrawn'
}
