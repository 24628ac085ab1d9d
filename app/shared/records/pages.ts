import type { FolderType, PageStatus } from '../constants'
import type { CalendarEvent } from './calendar'
import type { StoredDateObject, TaskDateObject } from './dates'

/** A page's content: HTML as the editor writes it. An empty page is "<p></p>". */
export type PageHtml = string

/** A new record is built, then under its first save, then stored. */
export type RecordStatus = 'new' | 'creating' | 'created'

export interface RecurringExceptions {
  completed: string[]
  deleted: string[]
}

/** A page. `Dates` are texts in the database and on the bus, date values in the window. */
export interface Document<Dates = TaskDateObject> {
  id: string
  vaultId: string
  title: string
  /** Missing in the window until somebody opens the page: such a page must not be rewritten or saved whole. */
  content?: PageHtml
  /** Only in the window and on the way there: what the database found in the text that is missing. */
  found?: FoundInPage
  /** The content as markdown, made by the database on the way to the file. */
  mdContent?: string
  /** "yyyy-MM-dd" on the page of a day. */
  dailyDoc?: string | null
  status?: RecordStatus
  /** The folder in which the page lies, whether that is a project or not. */
  projectId?: string | null
  order?: number
  /** The page's place in each list that was sorted by hand, by view or folder id. */
  viewOrder?: Record<string, number>
  pageStatus?: PageStatus | null
  icon?: string | null
  pinned?: boolean
  pinOrder?: number | null
  template?: boolean
  archived?: boolean
  /** The item that the page is about: the id of an issue and the like, or a web address. */
  clip?: string | null
  sharingUuid?: string | null
  /** Of a published page: what its readers see of the events in it. They have no calendar. */
  shownEvents?: Pick<CalendarEvent<StoredDateObject>, 'id' | 'summary' | 'start' | 'end'>[] | null
  properties?: { recurringExceptions?: RecurringExceptions; [name: string]: unknown } | null
  /** Renewed when the page's date is removed, so that calendars take its old entry away. */
  sequence?: number | string
  start?: Dates | null
  end?: Dates | null
  filepath?: string | null
  /** Of "Trip 1.md", which belongs to a page "Trip": 1. The file has the same name on all devices. */
  fileNumber?: number | null
  /**
   * The lines of the front matter as they were read from the file. What the page has changed in its own keys since then
   * does not show in them. Older records hold the values in place of the lines.
   */
  yamlHeader?: string | Record<string, unknown> | null
  encryptionKey?: string | null
  /** Renewed by the window whenever the content changed outside the page's own editor. Never stored. */
  updateId?: string
  /**
   * Only in a save of the content: the content from which the change began. When another is stored by then, the two are
   * joined, and the save answers the joined page.
   */
  basedOn?: PageHtml
  /** Only in the window: an import has listed the page, and its text is still on the way. */
  awaitsText?: boolean
  createdAt: string
  updatedAt: string
}
export type StoredDocument = Document<StoredDateObject> & { content: PageHtml }

/** A task element as it was read from a page's content. */
export interface ParsedTask<Dates = TaskDateObject> {
  id: string
  completed: boolean
  start: Dates | null
  end: Dates | null
  text: string
  labels: readonly string[]
  rrule: string | null
  /** Of the fields above. */
  hash: number
}
/** With its dates as they are written: which days they are depends on where the window is. */
export type FoundTask = ParsedTask<string>

/** The ids and labels that stand in a page's content, each once. */
interface References {
  events: string[]
  labels: string[]
  links: string[]
  /** Of links to files: "../Work/Plan.md". */
  addresses: string[]
  jiraIssues: string[]
  linearIssues: string[]
  githubLinks: string[]
  images: string[]
}

/** What a page's content holds, read from it whenever it changes (`findInPage`). Never stored. */
export interface FoundInPage extends References {
  isWritten: boolean
  tasks: FoundTask[]
}

/** The same as the window keeps it. */
export interface PostprocessingMap extends References {
  tasks: string[]
  fullTasks: Record<string, ParsedTask>
}

/**
 * A folder of the vault. A project is a folder too, of that type: it has a tile in the sidebar and a screen of its own.
 * Where stored fields and tables say "project" (`projectId`, "projects"), they mean any folder.
 */
export interface Folder {
  id: string
  vaultId: string
  name: string
  type: FolderType
  parentId?: string | null
  order?: number
  icon?: string | null
  expanded?: boolean
  view?: unknown
  archived?: boolean
  sharingUuid?: string | null
  /** Free settings of a project, kept in the folder's ".velnor.yaml". */
  properties?: Record<string, unknown> | null
  status?: RecordStatus
  filepath?: string | null
  /** As that of a page. A second folder "Trip" has the 1 of "Trip 1" on devices without files, too. */
  fileNumber?: number | null
  encryptionKey?: string | null
  createdAt?: string
  updatedAt?: string
}

export interface Version {
  id: string
  /** The page that was kept. */
  entityId: string
  entityType: 'document'
  clientId: string
  vaultId: string
  content: Pick<StoredDocument, 'content' | 'title' | 'pageStatus' | 'icon'>
  createdAt: string
  updatedAt: string
}

/** An image or another file that belongs to a page. */
export interface Image {
  id: string
  vaultId: string
  entityId: string
  entityType?: 'documents' | (string & {})
  folderId?: string | null
  name: string
  /** Without the dot. */
  ext: string
  filepath?: string | null
  isOnDisk?: boolean
  /** Of the file on this device, in bytes. With its name it tells where another program has put it. */
  size?: number
  remoteUri?: string | null
  /**
   * In a cloud vault new whenever the bytes are, so that other devices fetch them again; in a local one when another
   * program has changed the file.
   */
  dataStamp?: string
  /** The cloud has the bytes as a sealed text. */
  hasSealedBytes?: boolean
  /** The published pages for whose readers it was opened. Earlier versions name one. */
  sharedBy?: string[] | string | null
  encryptionKey?: string | null
  encryptedData?: string | null
  encrypted?: boolean
  /** The bytes as base64, only on the way to or from "_imageData". */
  data?: string | null
  createdAt?: string
  updatedAt?: string
}

/** An image on its way to the database. Its bytes may still be the file that a person has chosen. */
export type GivenImage = Omit<Image, 'data'> & { data?: string | Blob | null }

export interface LocalConflict {
  /** The id of the record whose stored and on-disk states disagree. */
  id: string
  kind: 'document' | 'event' | 'folder'
  vaultId: string
}
