import type { ChangeSource, ChangeType } from '@/shared/records'
import type { Fields } from '../../layer/changeLog/recordedChanges'
import type { SyncNode } from '../../layer/changeLog/SyncNode'
import type { WriteTransaction } from '../../layer/Transaction'

/** A change that an endpoint brings: a whole record in `obj`, values by key path in `mods`, or only a key to delete. */
export interface IncomingChange {
  type: ChangeType
  table: string
  key: string
  obj?: Fields | null
  mods?: Fields | null
}

/**
 * All changes of one record since the cloud last got it, as one. Of an update `obj` is outdated: `oldObj` and `mods`
 * count.
 */
export interface OutgoingChange extends IncomingChange {
  /** None for a record of the first upload. */
  source?: ChangeSource
  oldObj?: Fields | null
}

/** Where a node stands once the changes that were read for it are accepted. */
export type Position = Partial<Pick<SyncNode, 'myRevision' | 'dbUploadState'>>

export interface Reading {
  changes: OutgoingChange[]
  position: Position
}

/** What has to be stored together with incoming changes, or not at all. */
export interface AlongWith {
  tables: readonly string[]
  write(transaction: WriteTransaction): Promise<void>
}
