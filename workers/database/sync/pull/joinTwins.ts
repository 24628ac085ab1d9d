import { partition, pick, sortBy } from 'lodash-es'
import { joinContent } from '@/shared/pageHtml/merge/joinContent'
import { withIdsOf } from '@/shared/pageHtml/merge/withIdsOf'
import { TOLD_TO_ALL } from '@/shared/records'
import { byBirth } from '../../base/byBirth'
import { bodyOf, pathOf, timeOf } from '../../base/Fields'
import { isSameFolder } from '../../base/isSameFolder'
import { isInCloud } from '../protocol/cloudStates'
import type { SyncedRecord } from '../services/SyncableService'
import { readHeld, unchanged, type Arrival, type Pull } from './Arrival'
import type { Twins } from './findTwins'
import { addHeader } from './mergeDailyDocs'
import { storeArrivals } from './storeArrivals'

/** The window did not make this change, and would go on looking for the contents in the folder that has gone. */
const toldToWindow = { clientId: TOLD_TO_ALL }

/**
 * Makes one record of two that are the same, with the text of both. That which the cloud has stays. Of two that it has it is
 * the older one, and of folders always: each device may have sent its own, and all have to decide alike. Those in `goneIds`
 * are deleted in the cloud already.
 */
export function joinTwins(arrivals: Arrival[], twins: Twins, goneIds: readonly string[]): void {
  const byId = new Map(arrivals.map(arrival => [arrival.id, arrival]))
  for (const [id, twinId] of twins) {
    const [one, twin] = [byId.get(id), byId.get(twinId)]
    if (one?.record && twin?.record) joinTwo([one, twin], pathOf(twin.record), goneIds)
  }
}

function joinTwo(pair: Arrival[], filepath: string | null, goneIds: readonly string[]): void {
  const inOrder = pair.sort((a, b) => byBirth(a.record!, b.record!))
  const isMissing = ({ id, state }: Arrival) =>
    goneIds.includes(id) || (state.table !== 'projects' && !isInCloud(state))
  const [first, later] = sortBy(inOrder, isMissing) as [Arrival, Arrival]
  const [kept, other] = [first.record!, later.record!]
  const [text, otherText] = [kept, other].map(record => bodyOf(record, 'content')) as [string, string]
  const content = otherText && text ? joinContent(text, withIdsOf(text, otherText)) : text || otherText
  const changes: Partial<SyncedRecord> = {
    yamlHeader: addHeader(kept['yamlHeader'], other['yamlHeader']),
    // Its readers get no words that were private.
    ...(content !== text && { content, ...(!other['sharingUuid'] && { sharingUuid: null }) }),
  }
  const fields = Object.keys(changes).filter(field => (kept[field] ?? '') !== (changes[field] ?? ''))
  if (fields.length > 0) first.state.owed = [...(first.state.owed ?? []), ...fields]
  first.record = { ...kept, ...pick(changes, fields), ...(filepath && { filepath }) }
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
    await joinFoldersInside(pull, id, mergedIntoId)
    await Projects.modify(vaultId, { parentId: mergedIntoId }, { parentId: id }, toldToWindow)
    await Documents.modify(vaultId, { projectId: mergedIntoId }, { projectId: id }, toldToWindow)
  }
}

/** Two folders that are the same can hold the same folders. No page is written meanwhile, since a folder is. */
async function joinFoldersInside(pull: Pull, folderId: string, mergedIntoId: string): Promise<void> {
  const service = pull.services.find(({ tableName }) => tableName === 'projects')!
  const folders = await service.indexedDB.listByQuery(pull.vaultId, { parentId: { eq: [folderId, mergedIntoId] } })
  const [moving, present] = partition(folders, folder => folder['parentId'] === folderId)
  const twins = new Map(
    present.flatMap(folder => {
      const same = moving.find(other => isSameFolder(folder, other))
      return same ? [[folder.id, same.id]] : []
    }),
  )
  if (twins.size === 0) return
  const arrivals = (await readHeld(pull, service, [...twins].flat())).map(held => unchanged(held, {}))
  joinTwins(arrivals, twins, [])
  await moveContents(pull, arrivals)
  await storeArrivals(pull, service, arrivals)
}
