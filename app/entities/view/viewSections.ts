/*
 * Splits the pages of a view into sections, by status or by folder. `sectionsOf` gives the section
 * ids in the order in which they are listed, `sectionOf` the id under which one page falls, and
 * `sectionName` the heading for an id. They have to be called with the same options, since an id
 * by itself does not tell whether it is a status or a folder.
 */
import type { AppServices } from '@/services'
import { GroupingOptions, PageStatus, ViewType } from '@/shared/constants'
import type { Document, ViewOptions } from '@/shared/records'
import { capitalizeWords } from '@/shared/titles'

/** Null is the section of the pages that have no status, or no folder. */
export type SectionId = string | null

export function isGrouped({ groupBy }: ViewOptions): boolean {
  return Boolean(groupBy) && groupBy !== GroupingOptions.NONE
}

export function sectionOf({ pageStatus, projectId }: Document, { groupBy }: ViewOptions): SectionId {
  // Any grouping but the one by status reads the folder, even when there is no grouping.
  return (groupBy === GroupingOptions.PAGE_STATUS ? pageStatus : projectId) ?? null
}

export function sectionsOf(entities: AppServices['entities'], options: ViewOptions, type: ViewType): SectionId[] {
  if (options.groupBy === GroupingOptions.PAGE_STATUS) {
    const statuses = Object.values(PageStatus)
    return type === ViewType.ACTIVE ? statuses : [...statuses, null]
  }
  if (options.groupBy !== GroupingOptions.FOLDER) return []
  return [...entities.folder.getFlatTree().map(({ id }) => id), null]
}

export function sectionName(entities: AppServices['entities'], section: SectionId, options: ViewOptions): string {
  if (options.groupBy === GroupingOptions.PAGE_STATUS) return section ? capitalizeWords(section) : 'No Status'
  if (options.groupBy !== GroupingOptions.FOLDER) return section ?? ''
  // An id for which no folder is found gets the same heading as null.
  const folder = section ? entities.folder.byId(section) : null
  if (!folder) return 'No Folder'
  const breadcrumbs = entities.folder.getBreadcrumbs(folder.id)
  // A folder 'Plans' with breadcrumbs 'Work' becomes 'Work/Plans'.
  return `${breadcrumbs ? `${breadcrumbs}/` : ''}${folder.name || 'New Folder'}`
}
