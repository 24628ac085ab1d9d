import type { MatchedTerms, SearchField } from '@/shared/bus/requests/search'
import type { SearchIndex } from '@/shared/constants'
import { NameFit, toComparedName, type ComparedName } from '@/shared/names/nameFit'
import type { IndexFields, SourceRecord } from '../fields/IndexFields'
import { splitQuery } from './splitWords'
import { TextStore } from './TextStore'
import { WordIndex, type WordMatches } from './WordIndex'

/** A record as the index keeps it. Its text is kept apart. */
export interface IndexEntry extends Omit<IndexFields, 'content'> {
  number: number
  name: ComparedName
}

export interface RawResult {
  entry: IndexEntry
  score: number
  /** Whether its name is exactly what was typed. */
  isNamed: boolean
  match: MatchedTerms
}

export interface IndexSearchOptions {
  fields: SearchField[]
  boost: Partial<Record<SearchField, number>>
  combineWith: 'AND' | 'OR'
  fuzzy: number | boolean
  limit: number
  filter: (entry: IndexEntry) => boolean
  /** Whether to count also what is not among the best. Then each record that was found has to pass the filter. */
  countsAll?: boolean
  /** A factor for the score of the whole record. */
  dynamicBoost: (entry: IndexEntry) => number
  /** How well the name fits. A record with a higher rank comes first, whatever the scores are. */
  rank: (entry: IndexEntry) => number
  /** The folders that a word of the query names. Pages in them need not have that word in their own texts. */
  findFolders: (word: string) => ReadonlySet<string>
}

interface Candidate {
  entry: IndexEntry
  score: number
  order: number
}

/** What one word of the query found, field by field. */
type WordResults = (WordMatches & { field: SearchField; boost: number })[]

const wholeDay = /^\d{8}$/
const headFields = ['title', 'date', 'updatedAt', 'labels'] as const

/** Higher than any score, so that the rank always comes first. */
const RANK_STEP = 1e6

/** Of equally good ones, the one that was changed last comes first. */
const bestFirst = (one: Candidate, other: Candidate) =>
  other.order - one.order || other.entry.changedAt - one.entry.changedAt

export function entityKey(kind: SearchIndex, { vaultId = '', id }: SourceRecord): string {
  return `${vaultId}_${kind}_${id}`
}

/**
 * Finds all records by their words. Titles, days and labels can be found at once, texts as soon as they are indexed.
 */
export class RecordIndex {
  private readonly numbers = new Map<string, number>()
  /** By document number. The numbers begin at 1 and are not used again. */
  private readonly entries: (IndexEntry | undefined)[] = [undefined]
  private readonly words: Record<SearchField, WordIndex> = {
    // For "02", the name "Team 2026-02-02" is no better a hit than "Team 2026-02-09".
    title: new WordIndex(1),
    date: new WordIndex(),
    updatedAt: new WordIndex(),
    labels: new WordIndex(),
    content: new WordIndex(),
  }
  private readonly texts = new TextStore(this.words.content)
  /** The numbers of records whose texts are still to come. */
  private readonly heads = new Set<number>()

  get awaitsTexts(): boolean {
    return this.texts.isWaiting || this.heads.size > 0
  }

  has(key: string): boolean {
    return this.numbers.has(key)
  }

  /** Whether the record is known with its text, however short that is. */
  hasText(key: string): boolean {
    const number = this.numbers.get(key)
    return number !== undefined && !this.heads.has(number)
  }

  numberOf(key: string): number | undefined {
    return this.numbers.get(key)
  }

  textOf({ number }: IndexEntry): string {
    return this.texts.get(number)
  }

  /** A record keeps its number until it is removed. */
  put(key: string, { content = '', ...fields }: IndexFields, isUrgent: boolean, isHead = false): void {
    const number = this.numbers.get(key) ?? this.entries.length
    const known = this.entries[number]
    for (const field of headFields) {
      const text = String(fields[field] ?? '')
      if (text !== String(known?.[field] ?? '')) this.words[field].set(number, text)
    }
    this.numbers.set(key, number)
    if (known?.title !== fields.title) this.texts.rename(fields.id, fields.title)
    const name = known?.title === fields.title ? known.name : toComparedName(fields.title)
    this.entries[number] = { ...fields, number, name }
    this.texts.set(number, content, isUrgent)
    if (isHead) this.heads.add(number)
    else this.heads.delete(number)
  }

  remove(key: string): void {
    const number = this.numbers.get(key)
    if (!number) return
    for (const field of headFields) this.words[field].delete(number)
    this.texts.delete(number)
    this.texts.rename(this.entries[number]!.id, '')
    this.heads.delete(number)
    this.entries[number] = undefined
    this.numbers.delete(key)
  }

  /** Removes all records whose key begins with the prefix. */
  removeAll(prefix: string): void {
    for (const key of this.numbers.keys()) if (key.startsWith(prefix)) this.remove(key)
  }

  /**
   * The best results first, and how many there are in all. A single letter can match every record, so what can't be
   * among the best any more is left out early.
   */
  search(query: string, options: IndexSearchOptions): { results: RawResult[]; total: number } {
    const words = splitQuery(query)
    const byWord = words.map(word => this.find(word, options))
    const folders = words.length > 1 ? words.map(options.findFolders) : []
    const best: Candidate[] = []
    let lowest: Candidate | undefined
    let total = 0
    for (let number = 1; number < this.entries.length; number++) {
      // A query without words, such as "???", can still be a name, so every record is looked at. Otherwise only those
      // that were found are: there can be many thousands.
      const wordScore = words.length === 0 ? 1 : this.scoreOf(number, byWord, folders, options.combineWith)
      const entry = wordScore > 0 && this.entries[number]
      if (!entry) continue
      const score = wordScore * options.dynamicBoost(entry)
      const rank = options.rank(entry)
      const candidate = { entry, score, order: rank * RANK_STEP + score }
      const isAmongBest = !lowest || bestFirst(candidate, lowest) < 0
      if (!isAmongBest && !options.countsAll) continue
      if ((words.length === 0 && rank === NameFit.NONE) || !options.filter(entry)) continue
      total += 1
      if (!isAmongBest) continue

      best.push(candidate)
      if (best.length < 2 * options.limit) continue
      best.sort(bestFirst).splice(options.limit)
      lowest = best.at(-1)
    }
    best.sort(bestFirst).splice(options.limit)
    const results = best.map(({ entry, score, order }) => ({
      entry,
      score,
      isNamed: order >= NameFit.SAME * RANK_STEP,
      match: matchOf(entry, byWord),
    }))
    return { results, total: options.countsAll ? total : results.length }
  }

  /**
   * The more words of the query a record has, the more each of them counts. Words that it lacks may stand in the path
   * of its folder instead.
   */
  private scoreOf(
    number: number,
    byWord: WordResults[],
    folders: ReadonlySet<string>[],
    combineWith: IndexSearchOptions['combineWith'],
  ): number {
    let sum = 0
    let words = 0
    for (let position = 0; position < byWord.length; position++) {
      const score = wordScoreOf(number, byWord[position]!)
      if (score > 0) words += 1
      else if (combineWith === 'AND' && !folders[position]?.size) return 0
      sum += score
    }
    if (words === 0 || words === byWord.length || combineWith === 'OR') return sum * words
    const folderId = this.entries[number]?.folderId ?? ''
    const isFound = byWord.every(
      (byField, position) => folders[position]?.has(folderId) || wordScoreOf(number, byField) > 0,
    )
    return isFound ? sum * words : 0
  }

  private find(word: string, { fields, boost, fuzzy }: IndexSearchOptions): WordResults {
    const share = fuzzy === true ? 0.2 : Number(fuzzy)
    const edits = share < 1 ? Math.round(word.length * share) : share
    return fields.flatMap(field => {
      // Days are found by whole dates alone. All of this century begin with a 2, and would match whoever types "2".
      if ((field === 'date' || field === 'updatedAt') && !wholeDay.test(word)) return []
      const matches = this.words[field].find(word, edits, this.entries.length)
      return matches ? { ...matches, field, boost: boost[field] ?? 1 } : []
    })
  }
}

/** Its best field decides: a page with the word in its name is no better a hit because its text repeats it. */
function wordScoreOf(number: number, byField: WordResults): number {
  let score = 0
  for (const { scores, boost } of byField) score = Math.max(score, scores[number]! * boost)
  return score
}

function matchOf({ number }: IndexEntry, byWord: WordResults[]): MatchedTerms {
  // Without a prototype, since a word may be "constructor".
  const match = Object.create(null) as MatchedTerms
  for (const { termOf, field } of byWord.flat()) {
    const term = termOf(number)
    if (term) (match[term] ??= []).push(field)
  }
  return match
}
