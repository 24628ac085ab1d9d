import type { Interaction, QueryOptions, SearchResponse } from '@/shared/bus/requests/search'
import { SearchIndex } from '@/shared/constants'
import { isProjectRecord } from '@/shared/recordKinds'
import type { Document } from '@/shared/records'
import { createTurns, giveWay } from '@/shared/timing'
import { extractFields } from './fields/extractFields'
import { FolderPaths } from './fields/FolderPaths'
import type { SourceRecord } from './fields/IndexFields'
import { LinearLabels } from './fields/LinearLabels'
import { entityKey, RecordIndex } from './indexes/RecordIndex'
import { InteractionList } from './InteractionList'
import { createDailyDocIfNeeded } from './query/createDailyDocIfNeeded'
import { normalizeResults } from './query/normalizeResults'
import { prepareQuery } from './query/prepareQuery'
import { prepareQueryOptions } from './query/prepareQueryOptions'

const INITIAL_CHUNK = 100
/**
 * Up to this many records at once are somebody's edit, whose text can be found immediately. More are an import, whose
 * texts are indexed when there is time.
 */
const EDIT_SIZE = 10
/** Nobody types more. Of a longer text that was pasted, only the beginning is looked for. */
const LONGEST_QUERY = 300

/**
 * Finds the records of all loaded vaults, the commands and the settings. It keeps everything in memory.
 *
 * Records come in by `index` when they change, and by `indexInitial` when a vault is opened. `search` answers what the
 * window lists for a query such as "garden plan #work".
 */
export class SearchEngine {
  private readonly records = new RecordIndex()
  private readonly interactions = new InteractionList()
  private readonly linearLabels = new LinearLabels()
  private readonly folders = new FolderPaths()
  /**
   * What was removed since the vault was opened. The records that the vault sends while it loads were read earlier, and
   * must not bring it back.
   */
  private readonly removedKeys = new Set<string>()
  private loadingBatches = 0
  private readonly inTurn = createTurns()
  private readonly headsInTurn = createTurns()

  constructor(private readonly reportError: (error: unknown) => void) {}

  /** Adds new records and replaces known ones. */
  index(kind: SearchIndex, records: SourceRecord | SourceRecord[]): void {
    const list = [records].flat()
    for (const record of list) this.put(kind, record, list.length <= EDIT_SIZE)
  }

  /**
   * Adds records that are not known yet, in chunks, so that queries and changes need not wait. Heads are records
   * without their texts: pages can be found by their titles at once, and come a second time with their texts. So they
   * do not wait for the texts before them, which can take a minute on a slow machine. Resolves when these records are
   * known; without any, when all before them are.
   */
  async indexInitial(kind: SearchIndex, records: SourceRecord[], areHeads = false): Promise<void> {
    this.loadingBatches += 1
    const inTurn = areHeads && records.length > 0 ? this.headsInTurn : this.inTurn
    await inTurn(() => this.addUnknown(kind, records, areHeads))
    this.loadingBatches -= 1
  }

  private async addUnknown(kind: SearchIndex, records: SourceRecord[], areHeads: boolean): Promise<void> {
    for (const [position, record] of records.entries()) {
      if (position > 0 && position % INITIAL_CHUNK === 0) await giveWay()
      const keys = keysOf(kind, record)
      const isKnown =
        this.folders.has(record.id) ||
        keys.some(key => (areHeads ? this.records.has(key) : this.records.hasText(key)) || this.removedKeys.has(key))
      if (!isKnown) this.put(kind, record, false, areHeads)
    }
  }

  remove(kind: SearchIndex, records: SourceRecord | SourceRecord[]): void {
    for (const record of [records].flat()) {
      if (kind === SearchIndex.DOCUMENT) this.interactions.remove(record.vaultId ?? '', record.id)
      if (kind === SearchIndex.PROJECT) this.folders.forget(record.id)
      for (const key of keysOf(kind, record)) this.records.remove(key)
      this.removedKeys.add(entityKey(kind, record))
    }
  }

  /** Forgets a vault completely, since it can be opened again and then sends everything anew. */
  removeVault(vaultId: string): void {
    const prefix = `${vaultId}_`
    this.interactions.removeVault(vaultId)
    this.records.removeAll(prefix)
    this.folders.forgetVault(vaultId)
    for (const key of this.removedKeys) if (key.startsWith(prefix)) this.removedKeys.delete(key)
  }

  search(text: string, options: QueryOptions): SearchResponse {
    const queriedAt = Date.now()
    const query = text.slice(0, LONGEST_QUERY)
    const preparedQuery = prepareQuery(query, options)
    const queryOptions = prepareQueryOptions(preparedQuery, options, this.dynamicBoosts(), this.folders)
    const { results, total } = this.records.search(preparedQuery.query, queryOptions)

    const day = createDailyDocIfNeeded(preparedQuery, options, results)
    const room = day && options.limit ? options.limit - 1 : results.length
    const hits = normalizeResults(query, results.slice(0, room), options, entry => this.records.textOf(entry))
    const isIndexing = this.loadingBatches > 0 || (queryOptions.fields.includes('content') && this.records.awaitsTexts)
    // The day comes first. Only a page that has exactly this name, such as "Tomorrow", comes before it.
    const dayPlace = results[0]?.isNamed && results[0].entry.searchIndexType === SearchIndex.DOCUMENT ? 1 : 0
    const documents = day ? hits.toSpliced(dayPlace, 0, day) : hits
    return { documents, total: total + documents.length - hits.length, queriedAt, isIndexing }
  }

  indexInteraction(page: Document): void {
    this.interactions.add(page)
  }

  getInteractions(vaultId: string): { documents?: Interaction[] } {
    const documents = this.interactions.of(vaultId)
    return documents.length > 0 ? { documents } : {}
  }

  /** The factors for pages that were opened lately, by document number. */
  private dynamicBoosts(): Map<number, number> {
    const boosts = new Map<number, number>()
    for (const [page, boost] of this.interactions.boosts()) {
      const number = this.records.numberOf(entityKey(kindOf(SearchIndex.DOCUMENT, page), page))
      if (number) boosts.set(number, boost)
    }
    return boosts
  }

  /** A record that can't be read must not keep the rest of its batch out. */
  private put(givenKind: SearchIndex, record: SourceRecord, isUrgent: boolean, isHead = false): void {
    try {
      if (this.linearLabels.learn(record)) return
      const kind = kindOf(givenKind, record)
      const key = entityKey(kind, record)
      if (kind === SearchIndex.PROJECT) {
        this.folders.learn(record)
        if (!isProjectRecord(record)) return this.records.remove(key)
      }
      for (const other of keysOf(givenKind, record)) if (other !== key) this.records.remove(other)
      this.records.put(key, extractFields(kind, record, this.linearLabels), isUrgent, isHead)
    } catch (cause) {
      this.reportError(new Error(`Record ${record.id} could not be indexed`, { cause }))
    }
  }
}

function kindOf(kind: SearchIndex, record: { id: string; template?: boolean }): SearchIndex {
  return kind === SearchIndex.DOCUMENT && record.template ? SearchIndex.TEMPLATE : kind
}

/** A page may be indexed as a template, and the message that removes it does not say so. */
function keysOf(kind: SearchIndex, record: SourceRecord): string[] {
  const kinds = kind === SearchIndex.DOCUMENT ? [kind, SearchIndex.TEMPLATE] : [kind]
  return kinds.map(each => entityKey(each, record))
}
