import type { PageListEntityType } from '@/shared/constants'
import type { Document } from '@/shared/records'
import type { SectionId } from './viewSections'
import type { PlacedRow } from './placedRows'

export type { SectionId }

/** One row of a list of pages, whatever it shows. */
export interface PageListRow extends PlacedRow {
  id: string | null
  type: PageListEntityType
  isSelectable: boolean
  /** The section that the row stands in; absent on the header and on tasks. */
  groupId?: SectionId
  page?: Document
  /** The name of a section. */
  name?: string
  collapsed?: boolean
  /** The pages of a section, or of the whole list. */
  count?: number
  /** On a phone the header is only some space. */
  spacer?: boolean
}

/** In pixels. */
export const PageListRowHeight = {
  PAGE: 32,
  STATUS: 47,
  HEADER: 99,
  EDIT_HEADER: 142,
  /** Joins the header while a person filters the list. */
  BANNERS: 56,
  ADDER: 40,
  TASK: 26,
} as const
