import type { Document } from '../../records'
import type { Request } from '../requests'

/** The search service starts with the bus alone; its other operations join this table with what they do. */
export interface SearchRequests {
  /** The user opened or activated the page: it ranks higher from now on. */
  'search index interaction': Request<{ vaultId: string; entity: Document }, void>
}
