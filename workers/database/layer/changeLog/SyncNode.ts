import type { SyncStatusCode } from '@/shared/constants'

/** Whoever reads the change log: an open instance of the database, or a remote endpoint. */
export interface SyncNode {
  id: number
  /** Up to here the changes have been delivered; -1 for an endpoint that has nothing yet. */
  myRevision: number
  type: 'local' | 'remote'
  /** Of an instance: where it runs. */
  thread?: string
  url?: string
  syncContext?: Record<string, unknown>
  status?: SyncStatusCode
  dbUploadState?: UploadState | null
}

/** How far the first upload of a whole database has come. */
export interface UploadState {
  tablesToUpload: string[]
  currentTable: string
  currentKey: string | null
  localBaseRevision: number
}
