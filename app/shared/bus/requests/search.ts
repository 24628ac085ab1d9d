import type { SearchIndex } from '../../constants'
import type { DateTimeOptions } from '../../dates'
import type { Document, TaskDateObject, Vault } from '../../records'
import type { Request } from '../requests'

export type SearchField = 'title' | 'content' | 'date' | 'updatedAt' | 'labels'

export interface QueryOptions {
  /** Without its type, the vault counts as one in the cloud. */
  activeVault: Pick<Vault, 'id'> & Partial<Pick<Vault, 'type'>>
  dateTimeOptions?: DateTimeOptions
  /** No archived pages, cancelled events or issues that are gone. */
  excludeInactive?: boolean
  /** But archived pages all the same. */
  includeArchived?: boolean
  excludeTypes?: SearchIndex[]
  /** Commands and settings belong to every vault. */
  thisVaultOnly?: boolean
  /** Only records of these types, such as "document" or "github_Issue". */
  entity?: string | string[]
  limit?: number
  /** Whether `total` is wanted. To count takes longer where a letter finds everything. */
  countsAll?: boolean
  /** In place of title, date and labels. With "content", a hit brings an excerpt. */
  fields?: SearchField[]
  /** The share of a word's letters that may differ, or from 1 on their number. */
  fuzzy?: number | boolean
  boost?: Partial<Record<SearchField, number>>
  combineWith?: 'AND' | 'OR'
  /** A day that has no page is not offered. */
  skipCreateDailyDocIfNeeded?: boolean
  /** The text names no day and no labels, and nothing is highlighted. */
  assistant?: boolean
}

/** The segments of a text, joined, give that text. */
export interface HighlightSegment {
  highlight: boolean
  text: string
}

/** How many characters an excerpt shows on either side of where a match begins. */
export const EXCERPT_REACH = 35

export type Highlights = Partial<Record<'title' | 'date' | 'labels' | 'content', HighlightSegment[]>>

/** The words of a record that were found, each with the fields in which it stands. */
export type MatchedTerms = Record<string, string[]>

export interface SearchHit {
  /** Empty for a day that has no page yet. */
  id: string
  vaultId: string
  searchIndexType: SearchIndex
  title: string
  query: string
  dailyDoc: string | null
  score?: number
  /** Its name, or the path with its name, is just what was typed. */
  isNamed?: boolean
  isArchived?: boolean
  match?: MatchedTerms
  highlights?: Highlights
  /** Of an event. */
  start?: TaskDateObject | null
  end?: TaskDateObject | null
  /** Of a day that has no page yet: what its page would begin with. */
  content?: string
  projectId?: null
  createdAt?: string
  updatedAt?: string
}

export interface SearchResponse {
  documents: SearchHit[]
  /** How many there are without the limit, if that was asked (`countsAll`). */
  total: number
  /** When the search began, in milliseconds. */
  queriedAt: number
  /** Some of what was searched is not in the index yet: the same query may soon find more. */
  isIndexing: boolean
}

/** A page that was opened, without its text. */
export type Interaction = Omit<Document, 'content' | 'mdContent'>

interface IndexedRecord {
  id: string
  vaultId?: string
}

interface Indexed {
  vaultId: string
  index: SearchIndex
  entity: IndexedRecord | IndexedRecord[]
}

interface Caller {
  callerContext?: string
}

export interface SearchRequests {
  /** The record's body is its markdown. */
  'search index': Request<Indexed, void>
  'search remove': Request<Indexed, void>
  /** The vault has left this device. */
  'search remove vault': Request<{ vaultId: string }, void>
  /** Many records of one kind while a vault is opened; each names its vault. What is known already stays as it is. */
  'search initial index': Request<Caller & { index: SearchIndex; entity: { id: string }[] }, void>
  /** The same without their texts, which follow: what else is known of them is found at once. */
  'search index heads': Request<{ index: SearchIndex; entity: { id: string }[] }, void>
  'search query': Request<Caller & { query: string; options: QueryOptions }, SearchResponse>
  /** The user opened or activated the page: it ranks higher from now on. */
  'search index interaction': Request<{ vaultId: string; entity: Document }, void>
  /** The newest first. */
  'search get interactions': Request<Caller & { vaultId: string }, { documents?: Interaction[] }>
}
