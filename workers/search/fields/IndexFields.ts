import type { SearchIndex } from '@/shared/constants'
import type { TaskDateObject } from '@/shared/records'

/** A record of any kind, as it was sent. */
export interface SourceRecord {
  id: string
  vaultId?: string
}

/** What differs between the kinds of records. */
export interface KindFields {
  title: string
  entityType: string
  content?: string
  /** "yyyyMMdd". */
  date?: string | null
  updatedAt?: Date | string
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

export interface IndexFields extends Omit<KindFields, 'updatedAt'> {
  id: string
  vaultId: string
  searchIndexType: SearchIndex
  /** The day, as "yyyyMMdd". */
  updatedAt: string | null
  /**
   * In minutes. The engine keeps larger numbers apart from their record, and a search that compares thousands takes
   * twice as long.
   */
  changedAt: number
}
