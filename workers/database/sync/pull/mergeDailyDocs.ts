import { groupBy, isEmpty } from 'lodash-es'
import { mergeDays } from '@/shared/pageHtml/merge/mergeDays'
import { templateOfDay } from '@/shared/pageHtml/templateDates'
import { addMissingKeys } from '@/shared/vaultFolder'
import { bodyOf, idsOf, isSame, pathOf, timeOf } from '../../base/Fields'
import { isInCloud } from '../protocol/cloudStates'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Arrival, Pull } from './Arrival'
import { joinValues } from './joinValues'

/** The ids of the stored pages of the days that these pages are about. */
export async function listPagesOfDays(pull: Pull, service: SyncableService, pages: SyncedRecord[]): Promise<string[]> {
  const days = new Set(pages.flatMap(page => dayOf(page) || []))
  if (days.size === 0) return []
  return idsOf(await pull.database.table<SyncedRecord>(service.tableName).listByIndex('dailyDoc', [...days]))
}

/**
 * Each device makes its own page for a day when it is offline. When two such pages meet, the older one gets the text
 * and the done tasks of both, and the other is deleted, here and in the cloud. The arrivals include the stored pages of
 * these days.
 */
export function mergeDailyDocs(arrivals: Arrival[], templates: string[]): void {
  const daily = arrivals.filter(({ record }) => dayOf(record))
  for (const group of Object.values(groupBy(daily, ({ record }) => dayOf(record)))) {
    const isNews = group.some(({ stored, state }) => !stored || state.revision === null)
    if (group.length < 2 || !isNews || !group.some(({ stored }) => stored)) continue
    const [survivor, ...others] = group.toSorted(byCreation) as [Arrival, ...Arrival[]]

    const ofDay = templates.map(template => templateOfDay(template, dayOf(survivor.record)))
    let content = textOf(survivor)
    let properties = survivor.record?.['properties']
    let yamlHeader = survivor.record?.['yamlHeader']
    const arePublic = others.every(({ record }) => record?.['sharingUuid'])
    for (const other of others) {
      content = mergeDays(ofDay, content, textOf(other))
      properties = joinValues(null, properties, other.record?.['properties'])
      yamlHeader = addHeader(yamlHeader, other.record?.['yamlHeader'])
      other.record = null
      other.mergedIntoId = survivor.id
      other.state = { ...other.state, day: dayOf(survivor.record), owed: [] }
      if (other.overwritten) other.overwritten = { ...other.overwritten, id: survivor.id }
    }
    // The cloud gets it before it loses the others: a file that went with them would go on every device.
    if (!isInCloud(survivor.state)) survivor.state.owed ??= []
    const changes = {
      ...(content !== textOf(survivor) && { content, ...(!arePublic && { sharingUuid: null }) }),
      ...(!isSame(properties, survivor.record?.['properties']) && { properties }),
      ...(!isSame(yamlHeader, survivor.record?.['yamlHeader']) && { yamlHeader }),
    }
    if (isEmpty(changes)) continue
    survivor.record = { ...survivor.record!, ...changes, updatedAt: new Date().toISOString() }
    if ('content' in changes) survivor.record.mdContent = undefined
    survivor.state.owed = [...(survivor.state.owed ?? []), ...Object.keys(changes)]
    survivor.state.hasJoinedDay = true
  }
  for (const { record, stored } of arrivals) if (!record && dayOf(stored)) leaveFile(stored!, daily)
}

/** A page that goes leaves its file to that of its day, which would get a second one. */
function leaveFile(gone: SyncedRecord, daily: Arrival[]): void {
  const heir = daily.find(({ record }) => dayOf(record) === dayOf(gone))
  const filepath = pathOf(gone)
  if (heir && filepath && !pathOf(heir.record)) heir.record = { ...heir.record!, filepath }
}

export function dayOf(page: SyncedRecord | null): string {
  return page ? bodyOf(page, 'dailyDoc') : ''
}

/** Joins the front matter of both files, in which other programs may keep something. */
export function addHeader(header: unknown, other: unknown): unknown {
  if (!header || typeof other !== 'string') return header || other
  return typeof header === 'string' ? addMissingKeys(header, other) : header
}

function textOf({ record }: Arrival): string {
  return bodyOf(record ?? {}, 'content')
}

/** The same order on every device. Otherwise each would delete the page that the other keeps. */
function byCreation(a: Arrival, b: Arrival): number {
  return timeOf(a.record?.createdAt) - timeOf(b.record?.createdAt) || (a.id < b.id ? -1 : 1)
}
