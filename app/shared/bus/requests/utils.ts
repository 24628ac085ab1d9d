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

/** A text to convert, with what is known of its page. Links and images are looked up from where its file lies. */
export interface ConvertedRecord {
  content?: string | null
  /**
   * The page's content as it is stored, before the change that is converted. When another program changed the file, the
   * ids of tasks, colours and the like, which no file holds, are taken from it. When the page was changed, it tells
   * which addresses its links had.
   */
  storedContent?: string | null
  id?: string
  vaultId?: string
  filepath?: string | null
  /** The text of the page's file as it is stored. Where the page was not changed, it keeps its bytes. */
  mdContent?: string | null
  /** Other texts of the page. They name the files of pictures that are still to come from another device. */
  joinedTexts?: readonly string[]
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

/** The HTML changes only in links with a path, `<a href="Work/Plan.md">`. All others know their page by its id. */
export interface RenewedPage {
  content: string
  mdContent: string
  yamlHeader?: string
}

/** By the id of each moved record: where files may still look for it, the last path first. */
export type FormerPaths = Record<string, readonly string[]>

export interface MovedPaths {
  formerPaths: FormerPaths
  otherFiles?: Record<string, string>
  onlyDead?: boolean
}

/** The converters between page HTML and markdown. */
export interface UtilsRequests {
  'utils initialize': Request<{ context: { config: RuntimeConfig } }, void>
  'utils index entity': Request<InVault & { type?: EntityType; entity: IndexedRecord | IndexedRecord[] }, void>
  /** What is known of removed records stays, so links to them can still be written. */
  'utils remove entity': Request<InVault & { type?: EntityType; entity: IndexedRecord | IndexedRecord[] }, void>
  /** Nothing of the vault is at these paths any more, and nothing was moved away from there. */
  'utils forget paths': Request<InVault & { filepaths: string[] }, void>
  /** Answers one text for each record, in the same order. */
  'utils parse html to md': Request<InVault & { entity: ConvertedRecord[] }, string[]>
  'utils parse md to html': Request<InVault & { entity: ConvertedRecord[] }, string[]>
  /**
   * Like "utils parse md to html", for those who store the pages. Media files that a page shows get an image record if
   * they have none. These records are answered too, and must be stored with the pages, or the images are gone after the
   * next start. Other requests are answered in between.
   */
  'utils import md': Request<InVault & { entity: ConvertedRecord[] }, ImportedPages>
  /**
   * Renews the links in pages after files have got other paths. `formerPaths` has those of each moved page or
   * picture, `otherFiles` the present paths of files without a record by their former ones. With `onlyDead`
   * links stay that lead to something.
   */
  'utils renew links': Request<InVault & { entity: ConvertedRecord[] } & MovedPaths, RenewedPage[]>
  'generic emit': Request<{ event: string; payload?: unknown }, void>
}
