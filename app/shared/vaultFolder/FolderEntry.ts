import type { FileType } from '../constants'
import type { FileFailure } from './FileOutcome'

/** One file or folder as the host lists it. */
export interface FolderEntry {
  /** New for every entry of every listing. */
  id: string
  filepath: string
  /** The folder in which it lies. */
  dir: string
  /** Without extension; a folder's name is whole. */
  name: string
  /** The title of a page that is back. It can have signs that a file's name cannot have. */
  title?: string
  /** Only the text tells that this is the file of a page that lay elsewhere, as when git has put another branch there. */
  isKnownByText?: boolean
  /** With its dot; empty for folders. */
  ext: string
  /** The `id` of the containing folder's entry. */
  parentId: string | null
  filetype: FileType
  isFile: boolean
  isDirectory: boolean
  /** A symbolic link. What it leads to is no part of the vault. */
  isLink?: boolean
  /** Its place by name among the entries of its folder, in steps of 500. */
  order?: number
  /** Birth and modification time, as ISO text; absent when the entry is gone. */
  createdAt?: string
  updatedAt?: string
  /** Milliseconds: when anything of it changed last. No program can set this time. */
  changedAt?: number
  /** In bytes. */
  size?: number
  /** It cannot be read, and of a folder nobody knows what lies in it. */
  failure?: FileFailure
  /** Of a folder that has a ".velnor.yaml". */
  properties?: Record<string, unknown>
  icon?: string
}

type FileTimes = Pick<FolderEntry, 'changedAt'> & { updatedAt?: string | number }

/** Milliseconds. */
const LONGEST_WRITING = 100

/**
 * Whether another program has given the file an earlier time than that of its writing. One that mirrors the folder of
 * another device does so; a text editor does not.
 */
export function wasBrought({ updatedAt = '', changedAt = 0 }: FileTimes): boolean {
  return changedAt - new Date(updatedAt).getTime() > LONGEST_WRITING
}

/** A page file or folder that the watcher of a vault knows. */
export interface KnownFile {
  path: string
  iNode: number
  birthtime: number
  isFile: boolean
  isDirectory: boolean
}
