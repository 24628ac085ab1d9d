import { partition, pick, sortBy } from 'lodash-es'
import { joinContent } from '@/shared/pageHtml/merge/joinContent'
import { withTasksOf } from '@/shared/pageHtml/merge/withTasksOf'
import { TOLD_TO_ALL } from '@/shared/records'
import { isNumberedName } from '@/shared/vaultFolder'
import { byBirth } from '../../base/byBirth'
import { bodyOf, idsOf, isSame, timeOf } from '../../base/Fields'
import { isSameFolder, isSameRecord } from '../../base/sameRecord'
import { isInCloud } from '../protocol/cloudStates'
import type { SyncedRecord } from '../services/SyncableService'
import { readHeld, unchanged, type Arrival, type Pull } from './Arrival'
import type { Twin, Twins } from './findTwins'
import { storeArrivals } from './storeArrivals'

/** The window did not make this change, and would go on looking for the contents in the folder that has gone. */
const toldToWindow = { clientId: TOLD_TO_ALL }

/**
 * Makes one record of those that are the same. That which was there first stays, with the text of all. All devices decide
 * alike, whichever of them they had. Those in `goneIds` are deleted in the cloud already.
 */
export function joinTwins(arrivals: Arrival[], twins: Twins, goneIds: readonly string[]): void {
  const byId = new Map(arrivals.map(arrival => [arrival.id, arrival]))
  for (const [id, others] of twins) {
    let kept = byId.get(id)
    for (const twin of others) {
      const other = byId.get(twin.id)
      if (kept?.record && other?.record) kept = joinTwo([kept, other], twin, goneIds)
    }
  }
}

function joinTwo(pair: Arrival[], twin: Twin, goneIds: readonly string[]): Arrival {
  const { filepath, place = {} } = twin
  const inOrder = pair.sort((a, b) => byBirth(a.record!, b.record!))
  const [first, later] = sortBy(inOrder, ({ id }) => goneIds.includes(id)) as [Arrival, Arrival]
  const [kept, other] = [first.record!, later.record!]
  const [text, otherText] = [kept, other].map(record => bodyOf(record, 'content')) as [string, string]
  const content = otherText && text ? joinContent(text, withTasksOf(text, otherText)) : text || otherText
  const changes: Partial<SyncedRecord> = {
    ...place,
    // Its readers get no words that were private.
    ...(content !== text && { content, ...(!other['sharingUuid'] && { sharingUuid: null }) }),
  }
  const fields = Object.keys(changes).filter(field => !isSame(kept[field], changes[field]))
  if (fields.length > 0) first.state.owed = [...(first.state.owed ?? []), ...fields]
  const record = { ...kept, ...pick(changes, fields) }
  // The row that led to the other file can have a name or place that has been changed here since.
  const isThere = !first.stored || !first.row || hasPlaceOf(record, twin)
  first.record = { ...record, ...(filepath && isThere && { filepath }) }
  if (content !== text) {
    const { mdContent, updatedAt } = content === otherText ? other : { updatedAt: new Date().toISOString() }
    Object.assign(first.record, { mdContent, updatedAt })
  } else if (timeOf(other.updatedAt) > timeOf(kept.updatedAt)) {
    // A device that has deleted the first learns from its time that the page lives on.
    first.record.updatedAt = other.updatedAt
    first.state.owed = [...(first.state.owed ?? []), 'updatedAt']
  }
  // It stays open in the tree of this device, also when it takes the place of the one that was open there.
  if (other['expanded'] && !kept['expanded']) first.record = { ...first.record, expanded: true }
  // The cloud gets the first before it loses the other.
  if (!isInCloud(first.state)) first.state.owed ??= []
  later.record = null
  later.mergedIntoId = first.id
  later.state = {
    ...later.state,
    ...(goneIds.includes(later.id) ? { revision: null, owed: undefined } : { owed: [] }),
    mergedInto: first.id,
  }
  return first
}

/** The file "Trip 1.md" can be that of a page "Trip". */
function hasPlaceOf(record: SyncedRecord, twin: SyncedRecord): boolean {
  const [name, twinName] = [record, twin].map(one => bodyOf(one, 'title') || bodyOf(one, 'name')) as [string, string]
  const isBeside = ['projectId', 'parentId'].every(field => isSame(record[field], twin[field]))
  return isBeside && (name === twinName || isNumberedName(twinName, name))
}

/** For those that were merged: the id of the other by theirs. */
export function listMerged(arrivals: readonly Arrival[]): Map<string, string> {
  return new Map(arrivals.flatMap(({ id, mergedIntoId }) => (mergedIntoId ? [[id, mergedIntoId]] : [])))
}

/** Moves what lies in merged folders to those into which they were merged. */
export async function moveContents(pull: Pull, arrivals: readonly Arrival[]): Promise<void> {
  const { context, vaultId } = pull
  const { Documents, Projects } = context.$deviceService
  for (const [id, mergedIntoId] of listMerged(arrivals)) {
    const folder = arrivals.find(arrival => arrival.id === mergedIntoId)?.record
    // What the window hears of each record comes bit by bit, and its tree would flicker.
    if (folder && Projects.isShown(vaultId)) context.emit('store', 'dispatch:folder/replace', { id, folder })
    await joinContents(pull, id, mergedIntoId)
    await Projects.modify(vaultId, { parentId: mergedIntoId }, { parentId: id }, toldToWindow)
    await Documents.modify(vaultId, { projectId: mergedIntoId }, { projectId: id }, toldToWindow)
  }
}

/**
 * Two folders that are the same can hold the same pages and folders. Of these the file in the merged folder stays: there it
 * lies on the other device too, and if it went here, the other program would remove it there. No page is written meanwhile,
 * since a folder is.
 */
async function joinContents(pull: Pull, folderId: string, mergedIntoId: string): Promise<void> {
  for (const service of pull.services) {
    const { parentField, indexedDB: repository } = service
    if (!parentField) continue
    const records = await repository.listByQuery(pull.vaultId, { [parentField]: { eq: [folderId, mergedIntoId] } })
    const [moving, present] = partition(records, record => record[parentField] === folderId)
    const isNamesake = (one: SyncedRecord, other: SyncedRecord) =>
      isSame(one['title'], other['title']) && isSame(one['name'], other['name'])
    const areOne = (one: SyncedRecord, other: SyncedRecord) =>
      isNamesake(one, other) && (isSameRecord(one, other, 'path') || isSameFolder(one, other))
    const twins = new Map(present.map(one => [one.id, moving.filter(other => areOne(one, other))] as const))
    const ids = [...twins].flatMap(([id, others]) => (others.length > 0 ? [id, ...idsOf(others)] : []))
    if (ids.length === 0) continue
    const arrivals = (await readHeld(pull, service, [...new Set(ids)])).map(held => unchanged(held, {}))
    joinTwins(arrivals, twins, [])
    await service.beforeStoring?.(pull, arrivals)
    await storeArrivals(pull, service, arrivals)
  }
}
