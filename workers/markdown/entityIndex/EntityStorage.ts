import type { IndexedRecord } from '@/shared/bus/requests/utils'
import type { RuntimeConfig } from '@/shared/config'
import { EntityType } from '@/shared/constants'
import { withoutPageEnding } from '@/shared/vaultFolder'
import { PathTrie } from './PathTrie'

const knownKinds = new Set<string>(Object.values(EntityType))

/** What is known of the records of one kind in one vault. */
interface KindIndex {
  records: Map<string, IndexedRecord>
  removedIds: Set<string>
  idsByFilepath: Map<string, string>
  paths: PathTrie
}

/**
 * Finds pages, folders, events, images and issues of all vaults by id and by path. The database worker sends each
 * record that changes, and it is kept here without its text. Reader and writer look up what a link or an image leads
 * to: `[[Plan]]` is the page whose path ends with "Plan.md".
 */
export class EntityStorage {
  readonly sep: string

  private readonly indexes = new Map<string, KindIndex>()
  private readonly madeRecords = new Map<string, IndexedRecord[]>()

  constructor(readonly config: Pick<RuntimeConfig, 'os'>) {
    this.sep = config.os === 'windows' ? '\\' : '/'
  }

  getById(vaultId: string, kind: EntityType, id: string): IndexedRecord | null {
    return this.indexOf(vaultId, kind)?.records.get(id) ?? null
  }

  isRemoved(vaultId: string, kind: EntityType, id: string): boolean {
    return this.indexOf(vaultId, kind)?.removedIds.has(id) ?? false
  }

  /**
   * The records whose path ends with this one. An address on the web (`split` off) must be the same as a whole. Removed
   * records are not found, since others may have their paths now.
   */
  getByIndex(vaultId: string, kind: EntityType, path: string, split = true): IndexedRecord[] {
    const index = this.indexOf(vaultId, kind)
    if (!index) return []
    const ids = index.paths.find(path, split).filter(id => !index.removedIds.has(id))
    return ids.flatMap(id => index.records.get(id) ?? [])
  }

  getByFilepath(vaultId: string, kind: EntityType, filepath: string): IndexedRecord | undefined {
    const index = this.indexOf(vaultId, kind)
    const id = index?.idsByFilepath.get(filepath)
    return id === undefined || index?.removedIds.has(id) ? undefined : index?.records.get(id)
  }

  /**
   * The shortest end of the path that only one record has: "Plan.md", or "Work/Plan.md" if there are two of that name.
   */
  getLeastCommonPath(vaultId: string, kind: EntityType, path: string): string {
    return this.indexOf(vaultId, kind)?.paths.findSingle(path) ?? ''
  }

  listByIds(vaultId: string, kind: EntityType, ids: readonly string[]): (IndexedRecord | undefined)[] {
    const index = this.indexOf(vaultId, kind)
    return index ? ids.map(id => index.records.get(id)) : []
  }

  set(vaultId: string, kind: EntityType | undefined, records: IndexedRecord | IndexedRecord[]): void {
    if (kind === undefined || !knownKinds.has(kind)) return
    const index = this.ensureIndex(vaultId, kind)
    for (const record of Array.isArray(records) ? records : [records]) {
      this.setOne(kind, index, record)
      index.removedIds.delete(record.id)
    }
  }

  /** Removed records can still be got by id, for the links to them that pages hold. */
  remove(vaultId: string, kind: EntityType | undefined, records: IndexedRecord | IndexedRecord[]): void {
    this.set(vaultId, kind, records)
    const removedIds = kind && this.indexOf(vaultId, kind)?.removedIds
    for (const { id } of Array.isArray(records) ? records : [records]) removedIds?.add(id)
  }

  /**
   * A record that has moved is also found at its former paths, for the sake of older links. At these it no longer is:
   * they are those of files from which it was copied.
   */
  forgetPaths(vaultId: string, filepaths: readonly string[]): void {
    const forgotten = new Set(filepaths)
    for (const kind of [EntityType.DOCUMENT, EntityType.IMAGE, EntityType.DEVICE_MEDIA]) {
      const index = this.indexOf(vaultId, kind)
      if (!index) continue
      for (const path of filepaths) {
        index.paths.remove(toIndexedPath(kind, path))
        index.idsByFilepath.delete(path)
      }
      for (const { filepath, ...record } of index.records.values()) {
        if (!filepath || !forgotten.has(filepath)) continue
        index.records.delete(record.id)
        this.setOne(kind, index, record)
      }
    }
  }

  /** Keeps a record that a conversion made, until whoever asked for the conversion has taken it. */
  save(vaultId: string, kind: EntityType, record: IndexedRecord): void {
    const key = keyOf(vaultId, kind)
    const made = this.madeRecords.get(key)
    if (made) made.push(record)
    else this.madeRecords.set(key, [record])
  }

  takeMadeRecords(vaultId: string, kind: EntityType): IndexedRecord[] {
    const made = this.madeRecords.get(keyOf(vaultId, kind)) ?? []
    this.madeRecords.delete(keyOf(vaultId, kind))
    return made
  }

  private setOne(kind: EntityType, index: KindIndex, given: IndexedRecord): void {
    const record = mergeRecords(index.records.get(given.id), given)
    index.records.set(record.id, record)

    if (kind === EntityType.IMAGE && record.remoteUri) index.paths.add(record.remoteUri, record.id, false)
    if (kind === EntityType.INTEGRATION_DATA && record.key) index.paths.add(`jira:${record.key}`, record.id, false)

    if (!record.filepath) return
    index.paths.add(toIndexedPath(kind, record.filepath), record.id)
    index.idsByFilepath.set(record.filepath, record.id)
  }

  private indexOf(vaultId: string, kind: EntityType): KindIndex | undefined {
    return this.indexes.get(keyOf(vaultId, kind))
  }

  private ensureIndex(vaultId: string, kind: EntityType): KindIndex {
    const key = keyOf(vaultId, kind)
    const index = this.indexes.get(key) ?? {
      records: new Map(),
      removedIds: new Set(),
      idsByFilepath: new Map(),
      paths: new PathTrie(this.sep),
    }
    this.indexes.set(key, index)
    return index
  }
}

function keyOf(vaultId: string, kind: EntityType): string {
  return `${kind}/${vaultId}`
}

/** The page in "Plan.markdown" is found as "Plan.md", since links are looked up with that ending. */
function toIndexedPath(kind: EntityType, filepath: string): string {
  const name = withoutPageEnding(filepath)
  return kind === EntityType.DOCUMENT && name !== filepath ? `${name}.md` : filepath
}

/**
 * What is known of a record, without its text. A removed one may come with its id alone, so earlier values stay. A
 * record without a file is found by its name.
 */
function mergeRecords(stored: IndexedRecord | undefined, given: IndexedRecord): IndexedRecord {
  const record: IndexedRecord = { id: given.id }
  for (const [field, value] of Object.entries({ ...stored, ...dropEmptyFields(given) })) {
    if (field !== 'content' && field !== 'mdContent') record[field] = value
  }
  const hasFile = given.filepath || (stored?.filepath && stored.filepath !== nameOf(stored))
  if (!hasFile) record.filepath = nameOf(record)
  return record
}

function dropEmptyFields(record: IndexedRecord): Partial<IndexedRecord> {
  return Object.fromEntries(
    Object.entries(record).filter(([, value]) => value !== undefined && value !== null && value !== ''),
  )
}

function nameOf({ title, text, summary }: IndexedRecord): string {
  return title || text || summary || ''
}
