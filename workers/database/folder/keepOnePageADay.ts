import { partition, sortBy } from 'lodash-es'
import { mergeDays } from '@/shared/pageHtml/merge/mergeDays'
import { TOLD_TO_ALL, type StoredDocument } from '@/shared/records'
import { readFileIdTime } from '@/shared/vaultFolder/fileIds'
import type { Fields } from '../base/BaseIndexedDB'
import { moveAttachments } from '../sync/pull/followMergedPages'
import { readDayTemplate } from '../sync/pull/mergeDailyDocs'
import type { ImportTools } from './ImportTools'

const isFromFile = ({ id }: { id: string }) => readFileIdTime(id) !== null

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

/**
 * Somebody can write in My Day before the import has read the file of that day. Then there is a second page, which that of
 * the file takes in. Between devices the cloud does that.
 */
export async function joinBegunDays({ context, vault }: ImportTools, paths: readonly string[]): Promise<void> {
  const days = paths.flatMap(path => /[\\/](\d{4}-\d\d-\d\d)\.\w+$/.exec(path)?.[1] ?? [])
  if (days.length === 0 || vault.type !== 'local') return
  const { Documents } = context.$deviceService
  const stored = await Documents.table(vault.id).listByIndex('dailyDoc', days)
  for (const { id, dailyDoc } of stored.filter(page => !isFromFile(page))) {
    const ofDay = await Documents.listByQuery(vault.id, { dailyDoc: { eq: dailyDoc } })
    const [[page], [begun]] = partition(ofDay, isFromFile)
    if (!page || begun?.id !== id) continue
    // What was begun goes last: whoever is writing there keeps the distance to the end (`useMergedDay`).
    const template = await readDayTemplate({ context, vaultId: vault.id })
    const content = mergeDays(template, page.content, begun.content)
    await Documents.save(vault.id, { id: page.id, content }, { clientId: TOLD_TO_ALL })
    await moveAttachments({ context, vaultId: vault.id }, new Map([[id, page.id]]))
    await Documents.delete(vault.id, { id }, { clientId: TOLD_TO_ALL })
  }
}
