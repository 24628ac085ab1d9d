import type { SearchIndex } from '@/shared/constants'
import type { TaskDateObject } from '@/shared/records'

/** A record of any kind, as it was sent. */
export interface SourceRecord {
  id: string
  vaultId?: string
}

/** What differs between the kinds of records. Days are "yyyyMMdd". */
export interface KindFields {
  title: string
  entityType: string
  content?: string
  date?: string | null
  updatedAt?: string | null
  /** Each with its "#". */
  labels?: string[]
  start?: TaskDateObject | null
  end?: TaskDateObject | null
  inactive?: boolean
  /** Only pages have one. */
  folderId?: string | null
  /** Stands before the title, and is not searched. */
  prefix?: string
}

export interface IndexFields extends KindFields {
  id: string
  vaultId: string
  searchIndexType: SearchIndex
}
