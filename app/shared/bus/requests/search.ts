import type { SearchIndex } from '../../constants'
import type { Document } from '../../records'
import type { Request } from '../requests'

interface IndexedRecord {
  id: string
  vaultId?: string
}

interface Indexed {
  vaultId: string
  index: SearchIndex
  entity: IndexedRecord | IndexedRecord[]
}

/** The search service starts with the bus alone; its other operations join this table with what they do. */
export interface SearchRequests {
  /** The record's body is its markdown. */
  'search index': Request<Indexed, void>
  'search remove': Request<Indexed, void>
  /** Many records of one kind while a vault is opened; each names its vault. */
  'search initial index': Request<{ index: SearchIndex; entity: { id: string }[] }, void>
  /** The user opened or activated the page: it ranks higher from now on. */
  'search index interaction': Request<{ vaultId: string; entity: Document }, void>
}
