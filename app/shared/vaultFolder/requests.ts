import type { Request } from '../bus/requests'
import type { Folder } from '../records'
import type { FileOutcome } from './FileOutcome'
import type { FileOwners } from './FileOwner'
import type { FolderEntry, KnownFile } from './FolderEntry'
import type { VaultFileAnswer, VaultFileChange, VaultFileRequest, VaultFileWrite } from './VaultFile'

/** A folder record with the path of its directory; one without a path has no directory. */
export type FolderWrite = Pick<Folder, 'id' | 'vaultId' | 'filepath'> & Partial<Folder>

export interface AttachmentWrite {
  vaultId: string
  filepath: string
  /** Base64 text, or the bytes. */
  content: string | Uint8Array
  /** Of the file. */
  updatedAt?: string
  /** The file has one of these times if nobody else has changed it since it was written. */
  formerTimes?: (string | undefined)[]
  /** It has no file yet, and takes the path of nobody else's. */
  isNew?: boolean
}

export interface FileCopy {
  from: string
  to: string
}

export interface AttachmentMove extends FileCopy {
  vaultId: string
}

/** Of a page's file, which is as its record says. */
export interface PageMove extends AttachmentMove {
  /** The time of the record, and so of the file. */
  updatedAt?: string
}

/**
 * What the device drivers for files take and answer, by driver word and method. Whoever writes, moves or removes
 * gets an outcome for each file and must look at it.
 */
export interface VaultFolderRequests {
  'entity:exists': Request<{ filepath: string }, boolean>
  'entity:existsBatch': Request<string[], boolean[]>
  'entity:read': Request<VaultFileRequest, VaultFileAnswer>
  'entity:batchRead': Request<VaultFileRequest[], VaultFileAnswer[]>
  'entity:create': Request<VaultFileWrite, FileOutcome>
  'entity:createBatch': Request<{ vaultId: string; entities: VaultFileWrite[] }, FileOutcome[]>
  'entity:update': Request<VaultFileChange, FileOutcome>
  'entity:updateBatch': Request<VaultFileChange[], FileOutcome[]>
  /** False for a file that another program may have changed, or that is in the way of one: it has to be written. */
  'entity:moveBatch': Request<PageMove[], boolean[]>
  /** To the system's trash. A file that is no longer there counts as removed. */
  'entity:delete': Request<{ vaultId: string; filepath?: string | null }, FileOutcome>

  /** False for a path that is missing. */
  'project:isDir': Request<string, boolean>
  'project:read': Request<FolderWrite, FolderWrite>
  'project:list': Request<{ id: string; filepath: string }, FolderEntry[]>
  /** Null when the folder cannot be listed: that says nothing about what lies in it. */
  'project:listRecursive': Request<{ id: string | null; filepath: string }, FolderEntry[] | null>
  'project:parseFilepath': Request<string, FolderEntry | null>
  'project:create': Request<FolderWrite, FileOutcome>
  'project:createBatch': Request<FolderWrite[], FileOutcome[]>
  'project:update': Request<{ mods: FolderWrite; oldObj: FolderWrite }, FileOutcome>
  /** With these `files` in it. What else lies there stays, and the directory with it. */
  'project:delete': Request<{ vaultId: string; filepath?: string | null; files: string[] }, FileOutcome>
  /** The paths of what would stay. Null when that cannot be told. */
  'project:listStaying': Request<{ filepath: string; files: string[] }, string[] | null>

  'attachment:exists': Request<{ filepath: string }, boolean>
  /** The bytes as base64; empty text when the file cannot be read. */
  'attachment:read': Request<{ filepath: string }, string>
  'attachment:copy': Request<FileCopy[], FileOutcome[]>
  'attachment:create': Request<AttachmentWrite, FileOutcome>
  'attachment:createBatch': Request<AttachmentWrite[], FileOutcome[]>
  'attachment:move': Request<AttachmentMove, FileOutcome>
  'attachment:delete': Request<{ vaultId: string; filepath?: string | null }, FileOutcome>

  /** The bytes as base64; null when the file is missing or unreadable. */
  'image:read': Request<string, string | null>
  'image:save': Request<{ path: string; data: string | Uint8Array }, FileOutcome>
  /** Removed outright, not to the trash. */
  'image:delete': Request<string, FileOutcome>
  'image:mediaMap': Request<void, KnownFile[]>

  /** The vault's record. False while its disk is away. */
  'vault:exists': Request<{ id?: string; filepath?: string | null }, boolean>
  /** For a folder that is gone for good: an empty one takes its place. */
  'vault:makeAnew': Request<{ id: string }, FileOutcome>
  /** The folder was gone and has come back empty. It counts so until the vault has been written into it. */
  'vault:isBlank': Request<{ id: string }, boolean>
  'vault:markFilled': Request<{ id: string }, void>
  'vault:list': Request<
    { filepath: string; type?: 'folder' },
    { name: string; isFile: boolean; isDirectory: boolean }[]
  >
  /** With its parents, where the user picked the place. */
  'vault:createRootFolder': Request<{ path: string }, FileOutcome>
  'vault:isFolderEmpty': Request<{ path: string }, boolean>
  /**
   * From here on the host knows the folder: it watches it, and takes writes for it. So this comes first of all for a
   * vault; sent, without an answer, in the order of the messages.
   */
  'vault:registerWatch': Request<{ path: string; id: string }, void>
  'vault:removeWatch': Request<{ id: string }, void>
  /** For folders on a network drive, where the system tells nobody what other computers do. */
  'vault:lookAround': Request<void, void>
  'vault:getStructure': Request<{ vaultId: string }, KnownFile[]>
  /** The paths of known files and folders that are gone, also those of which the watcher has not told yet. */
  'vault:listMissing': Request<{ id: string }, string[]>
  /** Replaces the list of owners, which outlives the vault's database. False when it is not stored whole. */
  'vault:noteOwners': Request<{ id: string; list: FileOwners }, boolean>
  /** With the paths that the files would have in the vault's present folder. Null when nothing was noted. */
  'vault:listOwners': Request<{ id: string }, FileOwners | null>
  /** The folder that the vault has on this device, or had last. */
  'vault:lastFolder': Request<{ id: string }, string | null>
  /** The file that an address on a page means, as that of a picture does: exactly there, else the nearest that ends so. */
  'vault:findFile': Request<{ address: string; page: string }, string | null>
}

export type VaultFolderOperation = keyof VaultFolderRequests
