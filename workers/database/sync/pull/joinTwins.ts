import { partition, pick, sortBy, uniqBy } from 'lodash-es'
import { bytesToBase64 } from '@/shared/bytes'
import { joinContent } from '@/shared/pageHtml/merge/joinContent'
import { sharingOfJoined } from '@/shared/publication'
import type { Image } from '@/shared/records'
import { attachmentPathBase, isNumberedName, lastSegment, readFileIdTime } from '@/shared/vaultFolder'
import { bodyOf, idsOf, pathOf } from '../../base/Fields'
import { hasOwnTime } from '../../base/hasOwnTime'
import { completeSettings } from '../../base/settings'
import { isInCloud, readCloudStates, readMerged } from '../protocol/cloudStates'
import { isSame, timeOf } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { readHeld, unchanged, type Arrival, type Pull } from './Arrival'
import { birthOf, byBirth } from './byBirth'
import { findMergedPages } from './followMergedPages'
import { withTasksOf } from './joinDays'
import { readNames } from './readNames'
import { beganAsOne, HOUR, isSameFolder, isTwin, sharesLine } from './sameRecord'
import { storeArrivals } from './storeArrivals'

interface Twin extends SyncedRecord {
  /** Set when its file has left the place of the arriving record lately. That was the last that anybody wanted. */
  place?: Partial<SyncedRecord>
}

/** By the id of an arriving record: those that are the same, and stored or arriving too. */
export type Twins = ReadonlyMap<string, readonly Twin[]>

/** The window did not make this change, and would go on looking for the contents in the folder that has gone. */
const toldToWindow = { clientId: '*' }

const placeFields = ['title', 'name', 'fileNumber', 'projectId', 'parentId', 'archived']

/**
 * Another program may mirror the folder of this device and that of another one. Then the file of a page can be here before
 * its row, and has become a page of its own. Answers the stored records whose file is that of an arriving one. `comingIds`
 * are all that this pull brings.
 */
export async function findTwins(
  pull: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  comingIds = idsOf(rows),
): Promise<Twins> {
  const { vaultId } = pull
  const { indexedDB: repository, tableName } = service
  const sameFolders =
    tableName === 'projects' ? await findSameFolders(pull, service, rows, comingIds) : new Map<string, Twin[]>()
  if (!repository.shouldWrite(vaultId, completeSettings())) return sameFolders
  if (tableName === 'images') return findSameImages(pull, service, rows)
  if (tableName !== 'documents' && tableName !== 'projects') return new Map()

  const namesOf = await readNames(pull, service)
  const paths = new Map<string, string>()
  for (const row of rows) {
    const path = namesOf(row)?.next().value
    if (path) paths.set(row.id, path)
  }
  const holders = await repository.listByFilepath(vaultId, [...new Set(paths.values())])
  const byPath = new Map(holders.map(holder => [pathOf(holder), holder]))
  const formerHolders = await listFormerHolders(pull, service, rows, paths)
  const twins = new Map<string, Twin[]>()
  for (const row of rows) {
    const path = paths.get(row.id)
    const holder = path && byPath.get(path)
    const present = holder && isTwin(row, holder) ? [holder] : []
    const others = [...(formerHolders.get(row.id) ?? []), ...(sameFolders.get(row.id) ?? [])]
    const same = uniqBy([...present, ...others], 'id')
    if (same.length > 0) twins.set(row.id, same)
    // A device that has neither gets both at once.
    else if (path && !holder) byPath.set(path, row)
  }
  return twins
}

/**
 * Two devices can make a folder of one name before they hear of each other. Then it is one, as its directory would be. It
 * has no name at first, and may have come so. A folder that comes in the same pull may just have left that name to the other.
 */
async function findSameFolders(
  { vaultId, database }: Pull,
  { indexedDB: repository, tableName }: SyncableService,
  rows: SyncedRecord[],
  comingIds: string[],
): Promise<Map<string, Twin[]>> {
  const stored = await repository.listByIds(vaultId, idsOf(rows))
  const known = new Set(idsOf(stored.filter(folder => folder['name'])))
  const news = rows.filter(({ id }) => !known.has(id))
  if (news.length === 0) return new Map()
  const coming = new Set(comingIds)
  const isBeside = (folder: SyncedRecord, row: SyncedRecord) => isSame(folder['parentId'], row['parentId'])
  const mayBeSame = (folder: SyncedRecord) => !coming.has(folder.id) && news.some(row => isBeside(folder, row))
  const siblings = await repository.list(vaultId, undefined, mayBeSame)
  const states = await readCloudStates(database, tableName, idsOf(siblings))
  // Older versions give no number to a second folder that somebody makes on purpose.
  const wasUnheard = (folder: SyncedRecord, row: SyncedRecord) =>
    !isInCloud(states.get(folder.id)) || Math.abs(birthOf(folder) - birthOf(row)) < HOUR
  return new Map(
    news.flatMap(row => {
      const isSameAs = (folder: SyncedRecord) =>
        isBeside(folder, row) && isSameFolder(folder, row) && wasUnheard(folder, row)
      const same = siblings.find(isSameAs)
      return same ? [[row.id, [same]]] : []
    }),
  )
}

/**
 * An image file keeps the time at which its image was made, and so does an image that is made from it. Many files can
 * have one time, as those of an archive do, and there each page can have its "1.png". So only images of one page can be
 * the same, and their bytes tell.
 */
async function findSameImages(
  pull: Pull,
  { indexedDB: repository }: SyncableService,
  rows: SyncedRecord[],
): Promise<Twins> {
  const { context, vaultId } = pull
  const { sep } = context.$config
  // A file that is written again after its image was renamed has the time of that.
  const timesOf = ({ createdAt, updatedAt }: Partial<SyncedRecord>) => [createdAt, updatedAt].map(timeOf)
  const times = new Set(rows.flatMap(timesOf))
  const stored = await repository.list(vaultId, undefined, image => timesOf(image).some(time => times.has(time)))
  const fileNameOf = (image: SyncedRecord) => {
    const [name, ext] = [bodyOf(image, 'name'), bodyOf(image, 'ext')]
    return lastSegment(
      pathOf(image) ?? attachmentPathBase({ name, ext }, null, { vaultPath: '', sep }) + `.${ext}`,
      sep,
    )
  }
  const isNew = ({ id }: SyncedRecord) => !stored.some(image => image.id === id)
  const listIds = (field: string) => [...new Set([...rows, ...stored].map(image => bodyOf(image, field)))]
  const pages = await findMergedPages(pull, listIds('entityId'))
  const folders = await readMerged(pull.database, 'projects', listIds('folderId'))
  const follow = (id: string, mergedInto: ReadonlyMap<string, string>) => mergedInto.get(id) ?? id
  const pageOf = (image: SyncedRecord) => follow(bodyOf(image, 'entityId'), pages)
  const fileOf = (image: SyncedRecord) => `${follow(bodyOf(image, 'folderId'), folders)}/${fileNameOf(image)}`
  const areTogether = (image: SyncedRecord, other: SyncedRecord) =>
    pageOf(image) === pageOf(other) || fileOf(image) === fileOf(other)
  const isFromFile = ({ id }: SyncedRecord) => readFileIdTime(id) !== null
  const isMadeFrom = (copy: SyncedRecord, image: SyncedRecord) =>
    isFromFile(copy) && timesOf(image).includes(timeOf(copy.createdAt))
  const twins = await Promise.all(
    rows.filter(isNew).map(async (row): Promise<[string, Twin[]][]> => {
      const same = stored.filter(image => areTogether(image, row) && (isMadeFrom(image, row) || isMadeFrom(row, image)))
      const twin = await findSameBytes(pull, row, same, image => fileNameOf(image) === fileNameOf(row))
      if (!twin) return []
      // The later name counts. Where that is the arriving one, the file gets it too.
      const lead = timeOf(row.updatedAt) - timeOf(twin.updatedAt)
      const place = lead === 0 ? {} : pick(lead > 0 ? row : twin, 'name')
      const isFileRenamed = lead > 0 && fileNameOf(row) !== fileNameOf(twin)
      return [[row.id, [{ ...twin, place, ...(isFileRenamed && { filepath: null }) }]]]
    }),
  )
  return new Map(twins.flat())
}

/**
 * Many programs write several pictures at a time, also such as "Trip/lake.png" and "Home/lake.png". So neither time nor name
 * is enough: each can have got another name, too, before either device heard of the other image.
 */
async function findSameBytes(
  { context, vaultId }: Pull,
  row: SyncedRecord,
  images: SyncedRecord[],
  isNamesake: (image: SyncedRecord) => boolean,
): Promise<SyncedRecord | undefined> {
  const isRenamed = ({ createdAt, updatedAt }: SyncedRecord) => !isSame(createdAt, updatedAt)
  const [namesakes, others] = partition(images, isNamesake)
  const alike = [...namesakes, ...others.filter(image => isRenamed(row) || isRenamed(image))]
  if (alike.length === 0) return undefined
  const { Images, ImageData } = context.$deviceService
  const fetched = await ImageData.fetchImageFromRemote(row as unknown as Image)
  // The cloud can have lost them.
  if (!fetched) return namesakes.length === 1 && hasOwnTime(timeOf(row.createdAt)) ? namesakes[0] : undefined
  const bytes = typeof fetched === 'string' ? fetched : bytesToBase64(fetched)
  const known = await Promise.all(alike.map(({ id }) => Images.bytes.read(vaultId, id)))
  // The file of one may have gone just after a page was read that names it.
  return alike[known.indexOf(bytes)] ?? alike[known.indexOf(null)]
}

/**
 * For records that are new here: those whose file lay at their path until lately, or that began with the file of the
 * other, as its time tells. By now either can have any name and place.
 */
async function listFormerHolders(
  { vaultId, context, database }: Pull,
  { indexedDB: repository, tableName }: SyncableService,
  rows: SyncedRecord[],
  paths: ReadonlyMap<string, string>,
): Promise<Map<string, Twin[]>> {
  const { formerPlaces } = context.$deviceService.vaultDatabases.require(vaultId)
  await formerPlaces.ready()
  const known = rows.flatMap(row => {
    const byPath = formerPlaces.holderOf(paths.get(row.id) ?? '', readFileIdTime(row.id) ?? 0)
    const times = tableName === 'documents' ? [row.createdAt, row.updatedAt].map(timeOf) : []
    const time = times.find(time => ![undefined, row.id].includes(formerPlaces.holderAt(time))) ?? 0
    const byTime = formerPlaces.holderAt(time)
    return byPath || byTime ? { row, byPath, byTime, time } : []
  })
  if (known.length === 0) return new Map()
  const stored = new Set(
    idsOf(await database.table<SyncedRecord>(tableName).getExisting(known.map(({ row }) => row.id))),
  )
  const ids = known.flatMap(({ byPath = [], byTime = [] }) => [byPath, byTime].flat())
  const mergedInto = await readMerged(database, tableName, ids)
  const present = await repository.listByIds(vaultId, [...ids, ...mergedInto.values()])
  const holders = new Map(present.map(holder => [holder.id, holder]))
  const findHolder = (id: string) => holders.get(mergedInto.get(id) ?? id)
  return new Map(
    known.map(({ row, byPath = '', byTime = '', time }) => {
      const [former, same] = [findHolder(byPath), findHolder(byTime)]
      const twins: Twin[] = []
      // Its file was here before this row, as another program had brought it from the device on which it was changed.
      if (stored.has(row.id))
        return [row.id, same && byBirth(row, same) < 0 && beganAsOne(row, same, time) ? [{ ...same, place: {} }] : []]
      if (former && isTwin(row, former) && sharesLine(row, former))
        twins.push({ ...former, place: placeOf(former, row) })
      if (same && beganAsOne(row, same, time)) {
        const [later, earlier] = timeOf(row.updatedAt) > timeOf(same.updatedAt) ? [row, same] : [same, row]
        twins.push({ ...same, place: placeOf(later, earlier) })
      }
      return [row.id, twins]
    }),
  )
}

/** A page that was made from the file "Trip 1.md" is called so, although that is the file of a page "Trip". */
function placeOf(record: SyncedRecord, other: SyncedRecord): Partial<SyncedRecord> {
  const [title, otherTitle] = [record, other].map(page => bodyOf(page, 'title')) as [string, string]
  return { ...pick(record, placeFields), ...(isNumberedName(title, otherTitle) && pick(other, 'title', 'fileNumber')) }
}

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
    ...(content !== text && { content, ...sharingOfJoined(kept, [other]) }),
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
      isNamesake(one, other) && (isTwin(one, other) || isSameFolder(one, other))
    const twins = new Map(present.map(one => [one.id, moving.filter(other => areOne(one, other))] as const))
    const ids = [...twins].flatMap(([id, others]) => (others.length > 0 ? [id, ...idsOf(others)] : []))
    if (ids.length === 0) continue
    const arrivals = (await readHeld(pull, service, [...new Set(ids)])).map(held => unchanged(held, {}))
    joinTwins(arrivals, twins, [])
    if (service.tableName === 'projects') await moveContents(pull, arrivals)
    await storeArrivals(pull, service, arrivals)
  }
}
