import MiniSearch from 'minisearch'
import type { MatchedTerms, SearchField } from '@/shared/bus/requests/search'
import type { SearchIndex } from '@/shared/constants'
import type { IndexFields, SourceRecord } from '../fields/IndexFields'
import { splitQuery, splitWords } from './splitWords'
import { TextIndex, type WordMatch } from './TextIndex'

/** A record as the index keeps it. Its text is kept apart. */
export interface IndexEntry extends Omit<IndexFields, 'content'> {
  number: number
}

export interface RawResult {
  entry: IndexEntry
  score: number
  match: MatchedTerms
}

export interface IndexSearchOptions {
  fields: SearchField[]
  boost: Partial<Record<SearchField, number>>
  combineWith: 'AND' | 'OR'
  fuzzy: number | boolean
  filter: (entry: IndexEntry) => boolean
  /** A factor for the score of the whole record. */
  dynamicBoost: (entry: IndexEntry) => number
}

/** What one word of the query found, by document number. */
interface WordResults {
  inHeads: Map<number, { score: number; match: MatchedTerms }>
  inTexts: Map<number, WordMatch>
}

const headFields = ['title', 'date', 'updatedAt', 'labels'] as const
/** Against 1 for the very word. */
const weights = { fuzzy: 0.6, prefix: 0.8 }

export function entityKey(kind: SearchIndex, { vaultId = '', id }: SourceRecord): string {
  return `${vaultId}_${kind}_${id}`
}

/** Two indexes that answer as one: titles, days and labels are found at once, texts when their turn has come. */
export class RecordIndex {
  private readonly numbers = new Map<string, number>()
  private readonly entries = new Map<number, IndexEntry>()
  private nextNumber = 1
  private readonly texts = new TextIndex()
  private readonly heads = new MiniSearch<IndexEntry>({
    idField: 'number',
    fields: [...headFields],
    tokenize: splitWords,
    processTerm: term => term,
    searchOptions: { prefix: true, weights, tokenize: word => [word] },
  })

  get awaitsTexts(): boolean {
    return this.texts.isWaiting
  }

  has(key: string): boolean {
    return this.numbers.has(key)
  }

  numberOf(key: string): number | undefined {
    return this.numbers.get(key)
  }

  textOf({ number }: IndexEntry): string {
    return this.texts.get(number)
  }

  /** A record keeps its number until it is removed. */
  put(key: string, { content = '', ...fields }: IndexFields, isUrgent: boolean): void {
    const number = this.numbers.get(key) ?? this.nextNumber++
    const known = this.entries.get(number)
    const entry = { ...fields, number }
    if (known) this.heads.remove(known)
    this.heads.add(entry)
    this.numbers.set(key, number)
    this.entries.set(number, entry)
    this.texts.set(number, content, isUrgent)
  }

  remove(key: string): void {
    const number = this.numbers.get(key)
    if (!number) return
    this.heads.remove(this.entries.get(number)!)
    this.texts.delete(number)
    this.entries.delete(number)
    this.numbers.delete(key)
  }

  /** The best first. */
  search(query: string, options: IndexSearchOptions): RawResult[] {
    const byWord = splitQuery(query).map(word => this.find(word, options))
    const candidates = new Set<number>()
    for (const { inHeads, inTexts } of options.combineWith === 'AND' ? byWord.slice(0, 1) : byWord) {
      for (const number of inHeads.keys()) candidates.add(number)
      for (const number of inTexts.keys()) candidates.add(number)
    }

    const results: RawResult[] = []
    for (const number of candidates) {
      const entry = this.entries.get(number)!
      const found = byWord.filter(({ inHeads, inTexts }) => inHeads.has(number) || inTexts.has(number))
      const isEnough = options.combineWith === 'OR' || found.length === byWord.length
      if (isEnough && options.filter(entry)) results.push(combine(entry, found, options))
    }
    return results.sort((first, second) => second.score - first.score)
  }

  private find(word: string, { fields, boost, fuzzy }: IndexSearchOptions): WordResults {
    const heads = this.heads.search(word, { fields: fields.filter(field => field !== 'content'), boost, fuzzy })
    return {
      inHeads: new Map(heads.map(result => [Number(result.id), result])),
      inTexts: fields.includes('content') ? this.texts.find(word, weights.prefix) : new Map<number, WordMatch>(),
    }
  }
}

/** The more of the query's words a record has, the more each counts. */
function combine(entry: IndexEntry, found: WordResults[], { boost, dynamicBoost }: IndexSearchOptions): RawResult {
  // A word may be "constructor".
  const match = Object.create(null) as MatchedTerms
  let score = 0
  for (const { inHeads, inTexts } of found) {
    const inHead = inHeads.get(entry.number)
    const inText = inTexts.get(entry.number)
    score += (inHead?.score ?? 0) + (inText?.score ?? 0) * (boost.content ?? 1)
    for (const [term, fields] of Object.entries(inHead?.match ?? {})) (match[term] ??= []).push(...fields)
    if (inText) (match[inText.term] ??= []).push('content')
  }
  return { entry, match, score: score * found.length * dynamicBoost(entry) }
}
