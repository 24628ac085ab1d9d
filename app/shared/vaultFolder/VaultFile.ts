import type { FileType } from '../constants'
import type { FileFailure } from './FileOutcome'

/** What a file holds. */
export const EntityKind = {
  DOCUMENT: 'document',
  EVENT: 'event',
  TASK: 'task',
  CONFIG: 'config',
  UNKNOWN: 'unknown',
} as const
export type EntityKind = (typeof EntityKind)[keyof typeof EntityKind]

/** A file's front matter, with what the file's own state adds to it. Foreign keys are in it too. */
export interface FileMetadata {
  id?: string
  /** The file's birth and modification times, as ISO text. They are no keys of the front matter. */
  createdAt?: string
  updatedAt?: string
  /** "yyyy-MM-dd" of a daily page. */
  dailyDoc?: string
  order?: number
  sequence?: number
  labels?: string[]
  /** The lines of the front matter as they stand in the file. Of older records only the values are known. */
  yamlHeader?: string | Record<string, unknown> | null
  [key: string]: unknown
}

/** A page or event on its way to its file. */
export interface VaultFileWrite {
  /** The record's id. A new file begins as the one from which its record was read. */
  id?: string
  vaultId: string
  /** Absolute. Nothing is written for a record that has none. */
  filepath?: string | null
  /** The body as markdown. In a change: left out when the body stays. */
  content?: string | null
  /**
   * The record's own keys over the kept `yamlHeader`. A key of null goes, unless another program keeps a value of its own
   * under it; a key that is left out stays as the file has it. `createdAt` and `updatedAt` become the file's times.
   */
  metadata: FileMetadata
  kind?: EntityKind
  /**
   * What lay there before the record had a file is answered (`unread`), too, and not kept in a file beside this one. In a
   * vault that is in the cloud such a file would become a page on every device.
   */
  keepsNoCopy?: boolean
}

/** One change of a written record: what it is now, and what it was. */
export interface VaultFileChange {
  mods: VaultFileWrite
  oldObj: VaultFileWrite
}

/** Which file to read; the record's own id and order come back with what was read. */
export interface VaultFileRequest {
  filepath: string
  id?: string
  order?: number
  metadata?: FileMetadata
}

/** A file of the vault as it was read. */
export interface VaultFileRead {
  filepath: string
  /** The file's name without its extension. */
  name: string
  kind: EntityKind
  fileType: FileType
  content: string
  metadata: FileMetadata
  /** The file begins with a byte order mark, which is no part of its content. */
  isMarked?: boolean
  /** Of a configuration file: the front matter, with nothing made of it. */
  properties?: Record<string, unknown>
  failure?: undefined
}

/** A file that could not be read. It must never be taken for an empty page. */
export interface UnreadableFile {
  filepath: string
  failure: FileFailure
}

export type VaultFileAnswer = VaultFileRead | UnreadableFile
