import { bodyOf, idsOf } from '../../base/Fields'
import { readCloudStates } from '../protocol/cloudStates'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Arrival, Pull } from './Arrival'
import { dayOf, mergeDailyDocs } from './mergeDailyDocs'

/** Merges pages of one day, with their versions and images. */
export async function mergeWithAttachments(pull: Pull, service: SyncableService, arrivals: Arrival[]): Promise<void> {
  if (service.tableName !== 'documents') return
  mergeDailyDocs(arrivals)
  const merged = arrivals.flatMap(({ id, mergedIntoId }) => (mergedIntoId ? [[id, mergedIntoId] as const] : []))
  await moveAttachments(pull, new Map(merged))
}

/** Moves versions and images from the pages in `mergedInto` to the pages that they were merged into. */
export async function moveAttachments(
  { context, vaultId }: Pick<Pull, 'context' | 'vaultId'>,
  mergedInto: Map<string, string>,
): Promise<void> {
  const { Versions, Images } = context.$deviceService
  for (const [entityId, mergedIntoId] of mergedInto) {
    for (const table of [Versions, Images]) await table.modify(vaultId, { entityId: mergedIntoId }, { entityId })
  }
}

/** For deleted pages of days, the id of the page that the day has now. */
export async function findPagesOfMergedDays({ database }: Pull, pageIds: string[]): Promise<Map<string, string>> {
  if (pageIds.length === 0) return new Map()
  const pages = database.table<SyncedRecord>('documents')
  const stored = new Set(idsOf(await pages.getExisting(pageIds)))
  const gone = pageIds.filter(id => !stored.has(id))
  const days = [...(await readCloudStates(database, 'documents', gone)).values()].filter(({ day }) => day)
  if (days.length === 0) return new Map()
  const present = await pages.listByIndex('dailyDoc', [...new Set(days.flatMap(({ day }) => day ?? []))])
  const idsByDay = new Map(present.map(page => [dayOf(page), page.id]))
  return new Map(days.flatMap(({ key, day }) => (idsByDay.has(day!) ? [[key, idsByDay.get(day!)!]] : [])))
}

/**
 * Versions and images can arrive late, from a device that had not heard of the merge. They go to the day's present
 * page.
 */
export async function followMergedDays(pull: Pull, { tableName }: SyncableService, arrivals: Arrival[]): Promise<void> {
  if (tableName !== 'versions' && tableName !== 'images') return
  const pageOf = ({ record }: Arrival) => bodyOf(record ?? {}, 'entityId')
  const mergedInto = await findPagesOfMergedDays(pull, [...new Set(arrivals.map(pageOf))])
  for (const arrival of arrivals) {
    const entityId = mergedInto.get(pageOf(arrival))
    if (!entityId) continue
    arrival.record = { ...arrival.record!, entityId }
    arrival.state = { ...arrival.state, owed: [...(arrival.state.owed ?? []), 'entityId'] }
  }
}
