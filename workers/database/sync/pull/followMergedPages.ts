import { bodyOf, idsOf } from '../../base/Fields'
import { readCloudStates, readMerged } from '../protocol/cloudStates'
import type { SyncedRecord } from '../services/SyncableService'
import type { Arrival, Pull } from './Arrival'
import { dayOf } from './mergeDailyDocs'

/** For pages that were merged into others, the ids of these. */
export async function findMergedPages(pull: Pull, pageIds: string[]): Promise<Map<string, string>> {
  const merged = await readMerged(pull.database, 'documents', pageIds)
  return new Map([...merged, ...(await findPagesOfMergedDays(pull, pageIds))])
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
 * Versions and images can arrive late, from a device that had not heard of the merge. They go to the present page, and to
 * the present folder.
 */
export async function followMergedPages(pull: Pull, arrivals: Arrival[]): Promise<void> {
  const listIds = (field: string) => [...new Set(arrivals.map(({ record }) => bodyOf(record ?? {}, field)))]
  follow(arrivals, 'entityId', await findMergedPages(pull, listIds('entityId')))
  follow(arrivals, 'folderId', await readMerged(pull.database, 'projects', listIds('folderId')))
}

function follow(arrivals: Arrival[], field: string, mergedInto: ReadonlyMap<string, string>): void {
  for (const arrival of arrivals) {
    const id = mergedInto.get(bodyOf(arrival.record ?? {}, field))
    if (!id) continue
    arrival.record = { ...arrival.record!, [field]: id }
    arrival.state = { ...arrival.state, owed: [...(arrival.state.owed ?? []), field] }
  }
}
