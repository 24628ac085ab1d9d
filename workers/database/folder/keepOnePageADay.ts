import { sortBy } from 'lodash-es'
import type { StoredDocument } from '@/shared/records'
import type { Fields } from '../base/BaseIndexedDB'
import { isFromFile } from '../base/byBirth'
import type { ImportTools } from './ImportTools'

/**
 * My Day shows one page for each day. A sync program that cannot join two versions of "2024-03-05.md" leaves a second
 * file, whose name begins with the same date. Its page is stored as an ordinary one, since otherwise it would be shown
 * nowhere.
 */
export async function keepOnePageADay(
  { context, vault }: ImportTools,
  records: Fields<StoredDocument>[],
): Promise<void> {
  const ofDays = records.filter(({ dailyDoc }) => dailyDoc)
  if (ofDays.length === 0) return
  const { Documents } = context.$deviceService
  const days = [...new Set(ofDays.map(({ dailyDoc }) => dailyDoc!))]
  const stored = await Documents.table(vault.id).listByIndex('dailyDoc', days)
  const named = new Set(ofDays.flatMap(({ title, dailyDoc }) => (title === dailyDoc ? title : [])))
  const joins = (page: StoredDocument) => vault.type === 'local' && !isFromFile(page) && named.has(page.dailyDoc!)
  const holders = new Map(stored.flatMap(page => (joins(page) ? [] : [[page.dailyDoc, page.id]])))
  for (const record of sortBy(ofDays, ({ title, dailyDoc }) => title !== dailyDoc)) {
    const holder = holders.get(record.dailyDoc) ?? record.id
    holders.set(record.dailyDoc, holder)
    if (holder !== record.id) record.dailyDoc = null
  }
}
