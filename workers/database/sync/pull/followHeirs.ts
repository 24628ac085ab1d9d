import { bodyOf, idsOf } from '../../base/Fields'
import { readCloudStates } from '../protocol/cloudStates'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Arrival, Pull } from './Arrival'
import { dayOf } from './mergeDailyDocs'

/** Versions and images are reached through their page. Those of a day's page that has gone into another go there too. */
export async function handOver({ context, vaultId }: Pull, heirs: Map<string, string>): Promise<void> {
  const { Versions, Images } = context.$deviceService
  for (const [entityId, heirId] of heirs) {
    for (const table of [Versions, Images]) await table.modify(vaultId, { entityId: heirId }, { entityId })
  }
}

/** By the ids of pages that are gone, those that their days have now. */
export async function findHeirs({ database }: Pull, pageIds: string[]): Promise<Map<string, string>> {
  if (pageIds.length === 0) return new Map()
  const pages = database.table<SyncedRecord>('documents')
  const stored = new Set(idsOf(await pages.getExisting(pageIds)))
  const gone = pageIds.filter(id => !stored.has(id))
  const days = [...(await readCloudStates(database, 'documents', gone)).values()].filter(({ day }) => day)
  if (days.length === 0) return new Map()
  const heirs = await pages.listByIndex('dailyDoc', [...new Set(days.flatMap(({ day }) => day ?? []))])
  const idsByDay = new Map(heirs.map(page => [dayOf(page), page.id]))
  return new Map(days.flatMap(({ key, day }) => (idsByDay.has(day!) ? [[key, idsByDay.get(day!)!]] : [])))
}

/** What another device made for such a page before it heard of the merge. */
export async function followHeirs(pull: Pull, { tableName }: SyncableService, arrivals: Arrival[]): Promise<void> {
  if (tableName !== 'versions' && tableName !== 'images') return
  const pageOf = ({ record }: Arrival) => bodyOf(record ?? {}, 'entityId')
  const heirs = await findHeirs(pull, [...new Set(arrivals.map(pageOf))])
  for (const arrival of arrivals) {
    const entityId = heirs.get(pageOf(arrival))
    if (!entityId) continue
    arrival.record = { ...arrival.record!, entityId }
    arrival.state = { ...arrival.state, owed: [...(arrival.state.owed ?? []), 'entityId'] }
  }
}
