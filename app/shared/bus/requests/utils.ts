import type { RuntimeConfig } from '../../config'
import type { EntityType } from '../../constants'
import type { Image } from '../../records'
import type { Request } from '../requests'

/** A record as the converters look it up: by id, by path, or by name where it has no file. */
export interface IndexedRecord {
  id: string
  vaultId?: string
  filepath?: string | null
  title?: string
  text?: string
  summary?: string
  name?: string
  remoteUri?: string | null
  /** Of an issue. */
  key?: string
  [field: string]: unknown
}

/** A text to convert with what is known of its page. Links and images resolve from where its file lies. */
export interface ConvertedRecord {
  content?: string | null
  /**
   * The page's content as it is stored. When its file was changed by another program, ids of tasks, colours and the like,
   * which no file holds, are kept from it. When the page was changed, it tells which addresses its links had.
   */
  storedContent?: string | null
  id?: string
  vaultId?: string
  filepath?: string | null
  /** The text of the page's file as it is stored. What `content` still says the same way keeps its bytes. */
  mdContent?: string | null
  /** The lines of its header, where they are known. */
  yamlHeader?: unknown
  /** Of a file that was just read; its `id` is the page's. */
  metadata?: { id?: unknown; [field: string]: unknown }
  [field: string]: unknown
}

export interface ImportedPages {
  html: string[]
  images: Image[]
}

interface InVault {
  vaultId: string
  callerContext?: string
}

/** The HTML changes only where a link leads to a file by its address. */
export interface RenewedPage {
  content: string
  mdContent: string
  yamlHeader?: string
}

/** The converters between page HTML and markdown. */
export interface UtilsRequests {
  'utils initialize': Request<{ context: { config: RuntimeConfig } }, void>
  'utils index entity': Request<InVault & { type?: EntityType; entity: IndexedRecord | IndexedRecord[] }, void>
  /** What is known of removed records stays, so links to them can still be written. */
  'utils remove entity': Request<InVault & { type?: EntityType; entity: IndexedRecord | IndexedRecord[] }, void>
  /** One text a record, in their order. */
  'utils parse html to md': Request<InVault & { entity: ConvertedRecord[] }, string[]>
  'utils parse md to html': Request<InVault & { entity: ConvertedRecord[] }, string[]>
  /**
   * The same for whoever stores the pages: with the records made for media files that a page shows and that had none
   * yet. They must be stored with the pages, or the images are gone after the next start. Other requests go first.
   */
  'utils import md': Request<InVault & { entity: ConvertedRecord[] }, ImportedPages>
  /**
   * Pages with new links to those that have moved. Their former paths stand by their ids; `otherFiles` are what else they
   * link to, from where it was to where it is.
   */
  'utils renew links': Request<
    InVault & { entity: ConvertedRecord[]; formerPaths: Record<string, string>; otherFiles?: Record<string, string> },
    RenewedPage[]
  >
  'generic emit': Request<{ event: string; payload?: unknown }, void>
}
