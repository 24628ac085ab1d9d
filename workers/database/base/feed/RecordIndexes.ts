import { chunk } from 'lodash-es'
import type { IndexedRecord } from '@/shared/bus/requests/utils'
import { ChangeType, type ChangeRecord } from '@/shared/records'
import type { Database } from '../../layer/Database'
import type { BaseIndexedDB } from '../BaseIndexedDB'
import { fieldOf, pathOf, type CommonFields } from '../Fields'
import { wholeRecord, type Draft } from '../records/Draft'
import { SearchBatch } from './SearchBatch'

type Settings = 'context' | 'contentKey' | 'searchIndex' | 'vectorIndex' | 'parserIndex'
type Hooks = 'initialIndexFilter' | 'initialPostprocess'
type IndexedTable<Row extends { id: string }> = Pick<
  BaseIndexedDB<Row>,
  Settings | Hooks | 'database' | 'vault' | 'table' | 'list' | 'listHeads' | 'listByIds'
>

/** Few enough that a save does not wait long for the reading before it. */
const READ_AT_ONCE = 100

/** Tells the indexes of search, assistant and converters about the records of a table. */
export class RecordIndexes<Row extends { id: string }> {
  private readonly searchBatch: SearchBatch
  /** Changed records of which the converters are about to hear, by vault. */
  private readonly changed = new Map<string, Row[]>()
  /** While a vault's indexes are being filled: the ids that they have already. */
  private readonly fillings = new Map<string, Set<string>>()
  /** The vaults whose indexes have everything. */
  private readonly filled = new WeakSet<Database>()

  constructor(private readonly repository: IndexedTable<Row>) {
    this.searchBatch = new SearchBatch(repository.context)
  }

  /** Reads every record once. Records that the window reads meanwhile arrive by `offer` and are not read again. */
  async fill(vaultId: string): Promise<void> {
    const { repository } = this
    const { searchIndex, vectorIndex, parserIndex, context } = repository
    if (!repository.vault(vaultId) || !(searchIndex || vectorIndex || parserIndex)) return

    const taken = new Set<string>()
    this.fillings.set(vaultId, taken)
    try {
      const { idleTime, folders } = context.$deviceService
      await idleTime.come()
      await folders.whenNamed(vaultId)
      const ids = (await repository.table(vaultId).listKeys()) as string[]
      // The first page also of an empty table: events of other calendars come with the vault's own.
      for (const [index, cursor] of [null, ...ids.slice(0, -1)].entries()) {
        if (taken.has(ids[index] ?? '')) continue
        // Not by `listPaginated`, which leaves out the events of other calendars and folders that hang nowhere.
        this.offer(vaultId, await repository.list(vaultId, undefined, undefined, cursor, READ_AT_ONCE))
        await idleTime.come()
      }
      this.filled.add(repository.database(vaultId))
    } finally {
      if (this.fillings.get(vaultId) === taken) this.fillings.delete(vaultId)
    }
  }

  /** Records that were just read from the table. */
  offer(vaultId: string, records: Row[]): void {
    const taken = this.fillings.get(vaultId)
    if (!taken) return
    const news = records.filter(({ id }) => !taken.has(id))
    for (const { id } of news) taken.add(id)
    if (news.length > 0) this.fillWith(vaultId, news)
  }

  /**
   * Pages are found by titles and labels before their texts have been read, and the converters can write a link to each
   * page that the window lists.
   */
  offerHeads(vaultId: string, entity: { id: string }[]): void {
    const { searchIndex: index, context } = this.repository
    if (entity.length === 0 || !this.fillings.has(vaultId)) return
    if (index) context.emit('searchService', 'search index heads', { index, entity })
    if (!this.repository.vault(vaultId)?.filepath) return
    const named = entity.map(head => ({ id: head.id, vaultId, title: fieldOf(head, 'title'), filepath: pathOf(head) }))
    this.tellConverters('utils index entity', vaultId, named)
  }

  /**
   * Whoever does not find a page makes a new one. This resolves when the search knows the names of all records, however
   * early somebody searches.
   */
  async tellNames(vaultId: string): Promise<void> {
    const { searchIndex: index, context } = this.repository
    if (!index) return
    // The texts that the index was sent may still wait there. Those of sealed pages have their titles with them: where
    // there are no others, the answer comes when all that was sent before is in the index.
    const isFilled = this.filled.has(this.repository.database(vaultId))
    const entity = await (isFilled ? this.repository.listHeads(vaultId) : this.listWithoutTexts(vaultId))
    await context.invoke('searchService', 'search index heads', { index, entity })
  }

  /**
   * Names of records that are about to be stored. Who looks for one finds it already, and makes no second one. Resolves
   * when the search knows them.
   */
  async expect(entity: (CommonFields & { title: string })[]): Promise<void> {
    const { searchIndex: index, context } = this.repository
    if (index) await context.invoke('searchService', 'search index heads', { index, entity })
  }

  /** Of expected records, those that could not be stored. */
  giveUp(vaultId: string, ids: readonly string[]): void {
    const { searchIndex: index } = this.repository
    for (const id of index ? ids : []) this.searchBatch.remove({ vaultId, index: index!, entity: { id, vaultId } })
  }

  /** The titles of sealed pages are sealed together with their texts, so these have to be read. */
  private async listWithoutTexts(vaultId: string): Promise<{ id: string }[]> {
    const { repository } = this
    const heads = await repository.listHeads(vaultId)
    const told = new Set([...heads.map(({ id }) => id), ...(this.fillings.get(vaultId) ?? [])])
    const ids = (await repository.table(vaultId).listKeys()) as string[]
    const sealed = ids.filter(id => !told.has(id))
    for (const some of chunk(sealed, READ_AT_ONCE)) {
      heads.push(...(await repository.listByIds(vaultId, some)).map(record => this.withoutText(record)))
    }
    return heads
  }

  /**
   * For texts that leave the vault with links to these records. The converters may not know them: they are told of all
   * records only in a vault with a folder, and some seconds after the start.
   */
  async introduce(vaultId: string, ids: string[]): Promise<void> {
    if (ids.length === 0) return
    this.tellConverters('utils index entity', vaultId, await this.repository.listByIds(vaultId, ids))
  }

  /** Called before a save, so that links to a renamed page are resolved by its new name, also those in its own text. */
  announce(vaultId: string, drafts: Draft<Row>[]): void {
    if (!this.repository.parserIndex) return
    const news = drafts.filter(({ stored, given }) => !stored || this.concernsConverters(given))
    this.tellConverters('utils index entity', vaultId, news.map(wholeRecord))
  }

  indexEntity(vaultId: string, change: ChangeRecord<Row>): void {
    const { searchIndex: index } = this.repository
    if (!index) return
    if (change.type === ChangeType.DELETE) {
      return this.searchBatch.remove({ vaultId, index, entity: { id: change.key, vaultId } })
    }
    if (!change.obj || !hasNews(change)) return
    this.searchBatch.index({ vaultId, index, entity: this.withMarkdownBody(change.obj) })
  }

  /** Only vaults in the cloud, and only where the user lets the assistant read them. */
  async indexInVector(vaultId: string, changes: ChangeRecord<Row>[]): Promise<void> {
    const { vectorIndex: index, context } = this.repository
    if (!index || this.repository.vault(vaultId)?.type === 'local') return
    const options = await context.$deviceService.LocalConfig.retrieve(vaultId, 'assistantOptions')
    if (options?.xRay !== true) return

    for (const change of changes) {
      if (change.type === ChangeType.DELETE) {
        const entity = { id: change.key, vaultId }
        context.emit('assistant', 'assistant vector remove', { vaultId, index, entity })
      } else if (change.obj && hasNews(change)) {
        const entity = this.withMarkdownBody(change.obj)
        context.emit('assistant', 'assistant vector index', { vaultId, index, entity })
      }
    }
  }

  indexEntityConversion(vaultId: string, { type, key, source, mods, obj, oldObj }: ChangeRecord<Row>): void {
    if (type === ChangeType.DELETE) return this.tellConverters('utils remove entity', vaultId, [oldObj ?? { id: key }])
    // New records of this device were announced before they were saved.
    const isNews = type === ChangeType.CREATE ? typeof source === 'number' : this.concernsConverters(mods ?? {})
    if (!obj || !isNews) return
    const changed = this.changed.get(vaultId)
    if (changed) return void changed.push(obj)
    this.changed.set(vaultId, [obj])
    queueMicrotask(() => this.tellOfChanges(vaultId))
  }

  /** Of all records of a commit at once. */
  private tellOfChanges(vaultId: string): void {
    const changed = this.changed.get(vaultId)
    this.changed.delete(vaultId)
    if (changed) this.tellConverters('utils index entity', vaultId, changed)
  }

  private fillWith(vaultId: string, records: Row[]): void {
    const { repository } = this
    const { searchIndex: index, context } = repository
    repository.initialPostprocess(vaultId, records)
    if (repository.vault(vaultId)?.filepath) this.tellConverters('utils index entity', vaultId, records)
    if (!index) return
    const entity = repository.initialIndexFilter(records).map(record => this.withMarkdownBody(record))
    context.emit('searchService', 'search initial index', { index, entity })
  }

  private tellConverters(
    news: 'utils index entity' | 'utils remove entity',
    vaultId: string,
    records: CommonFields[],
  ): void {
    const { parserIndex: type, context } = this.repository
    if (!type || records.length === 0) return
    this.tellOfChanges(vaultId)
    context.emit('utils', news, { vaultId, type, entity: records.map(record => this.serializeForConverter(record)) })
  }

  /** The converters need names and paths to resolve links, and no texts. */
  private concernsConverters(changed: object): boolean {
    const unseen = ['id', this.repository.contentKey, 'mdContent', 'updatedAt']
    return Object.keys(changed).some(field => !unseen.includes(field))
  }

  /** The record as the converters know it: they resolve links by path and title and need no text. */
  private serializeForConverter(record: CommonFields): IndexedRecord {
    return { ...this.withoutText(record), filepath: record.filepath ?? '', vaultId: record.vaultId ?? '' }
  }

  private withoutText({ mdContent: _markdown, ...fields }: CommonFields): CommonFields {
    Reflect.deleteProperty(fields, this.repository.contentKey)
    return fields
  }

  /** The record as the indexes read it: the markdown stands in the place of the body. */
  private withMarkdownBody({ mdContent, ...fields }: CommonFields) {
    const { contentKey } = this.repository
    return contentKey ? { ...fields, [contentKey]: mdContent ?? fieldOf(fields, contentKey) } : fields
  }
}

/** Whether the record is there after the change, and something of it is new. */
function hasNews({ type, mods }: ChangeRecord<unknown>): boolean {
  return type === ChangeType.CREATE || (type === ChangeType.UPDATE && Boolean(mods))
}
