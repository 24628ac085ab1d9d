import { sortBy } from 'lodash-es'
import { folderPathBase, pagePathBase, pathCandidates, readFileIdTime } from '@/shared/vaultFolder'
import { bodyOf, pathOf } from '../../base/Fields'
import { isAlike } from '../../base/isAlike'
import { completeSettings } from '../../base/settings'
import { isInCloud } from '../protocol/cloudStates'
import { isSame, timeOf } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Arrival, Pull } from './Arrival'
import { dayOf } from './mergeDailyDocs'

const MINUTE = 60_000
const HOUR = 60 * MINUTE

/** By the id of an arriving record: the one that is the same, and stored or arriving too. */
export type Twins = ReadonlyMap<string, SyncedRecord>

/**
 * Another program may mirror the folder of this device and that of another one. Then the file of a page can be here before
 * its row, and has become a page of its own. Answers the stored records whose file is that of an arriving one.
 */
export async function findTwins(pull: Pull, service: SyncableService, rows: SyncedRecord[]): Promise<Twins> {
  const { context, vaultId } = pull
  const { indexedDB: repository, tableName } = service
  const { sep } = context.$config
  const vaultPath = repository.vault(vaultId)?.filepath
  const isNamedByPath = tableName === 'documents' || tableName === 'projects'
  if (!vaultPath || !isNamedByPath || !repository.shouldWrite(vaultId, completeSettings())) return new Map()

  const folders = await context.$deviceService.Projects.table(vaultId).list()
  const folderPaths = new Map<unknown, string | null | undefined>(folders.map(({ id, filepath }) => [id, filepath]))
  const makeBase = tableName === 'documents' ? pagePathBase : folderPathBase
  const paths = new Map<string, string>()
  for (const row of rows) {
    const parentId = row['projectId'] ?? row['parentId']
    const folderPath = parentId ? folderPaths.get(parentId) : vaultPath
    const base =
      folderPath && !dayOf(row) && !row['archived'] ? makeBase(row as object, folderPath, { vaultPath, sep }) : null
    if (base) paths.set(row.id, pathCandidates(base, repository.fileExtension, sep).next().value)
  }
  const holders = await repository.listByFilepath(vaultId, [...new Set(paths.values())])
  const byPath = new Map(holders.map(holder => [pathOf(holder), holder]))
  const twins = new Map<string, SyncedRecord>()
  for (const row of rows) {
    const path = paths.get(row.id)
    const holder = path && byPath.get(path)
    if (holder && isTwin(row, holder)) twins.set(row.id, holder)
    // A device that has neither gets both at once.
    else if (path && !holder) byPath.set(path, row)
  }
  return twins
}

/**
 * Whether the later of two records with the same place was made from the file of the other. There can be two such pages
 * that are not the same, for example of "Trip.md" and "Trip.markdown". So it has to have come soon after a page that was
 * made in velnor, or to say much the same.
 */
function isTwin(row: SyncedRecord, holder: SyncedRecord): boolean {
  if (row.id === holder.id) return false
  const [first, later] = [row, holder].sort(byBirth) as [SyncedRecord, SyncedRecord]
  const foundAt = readFileIdTime(later.id)
  if (foundAt === null) return false
  const [text, laterText] = [first, later].map(record => bodyOf(record, 'content')) as [string, string]
  const isSoonAfter = readFileIdTime(first.id) === null && foundAt - birthOf(first) < HOUR
  return isSoonAfter || text === laterText || isAlike(text, laterText)
}

/**
 * Makes one record of each two. That which was there first stays, with the later text; the other text becomes a version.
 * All devices decide alike, whichever of the two they had. Those in `goneIds` are deleted in the cloud already.
 */
export function joinTwins(arrivals: Arrival[], twins: Twins, goneIds: readonly string[]): void {
  const byId = new Map(arrivals.map(arrival => [arrival.id, arrival]))
  for (const [id, { id: holderId, filepath }] of twins) {
    const pair = [byId.get(id), byId.get(holderId)]
    if (!pair.every(arrival => arrival?.record)) continue
    const inOrder = (pair as Arrival[]).sort((a, b) => byBirth(a.record!, b.record!))
    const [first, later] = sortBy(inOrder, arrival => goneIds.includes(arrival.id)) as [Arrival, Arrival]
    const [kept, other] = [first.record!, later.record!]
    const isOtherText = Boolean(bodyOf(other, 'content')) && !isSame(kept['content'], other['content'])
    const isLater = isOtherText && timeOf(other.updatedAt) > timeOf(kept.updatedAt)
    if (isLater) {
      const { content, mdContent, updatedAt } = other
      first.record = { ...kept, content, mdContent, updatedAt }
      first.state.owed = [...(first.state.owed ?? []), 'content']
    }
    if (isOtherText) first.overwritten ??= { ...(isLater ? kept : other), id: first.id }
    if (filepath) first.record = { ...first.record!, filepath }
    // The cloud gets the first before it loses the other.
    if (!isInCloud(first.state)) first.state.owed ??= []
    later.record = null
    later.mergedIntoId = first.id
    later.state = goneIds.includes(later.id)
      ? { ...later.state, revision: null, owed: undefined }
      : { ...later.state, owed: [] }
  }
}

/** Moves what lies in the folders of `mergedInto` to those into which they were merged. */
export async function moveContents({ context, vaultId }: Pull, mergedInto: Map<string, string>): Promise<void> {
  const { Documents, Projects } = context.$deviceService
  for (const [id, mergedIntoId] of mergedInto) {
    await Projects.modify(vaultId, { parentId: mergedIntoId }, { parentId: id })
    await Documents.modify(vaultId, { projectId: mergedIntoId }, { projectId: id })
  }
}

function birthOf({ id, createdAt }: SyncedRecord): number {
  return readFileIdTime(id) ?? timeOf(createdAt)
}

/** A record that was made in velnor comes first, unless it is surely later. Clocks differ a little. */
function byBirth(a: SyncedRecord, b: SyncedRecord): number {
  const leadOf = ({ id }: SyncedRecord) => (readFileIdTime(id) === null ? MINUTE : 0)
  return birthOf(a) - leadOf(a) - (birthOf(b) - leadOf(b)) || (a.id < b.id ? -1 : 1)
}
