import { GroupingOptions, PageListEntityType, PageStatus, SortingOptions, ViewType } from '@/shared/constants'
import { capitalizeWords } from '@/shared/titles'
import type { Document, ViewOptions } from '@/shared/records'
import type { AppServices } from '@/services'

type Comparator = (a: Document, b: Document) => number

/** Null is the section of the pages that have no status, or no folder. */
export type SectionId = string | null

export interface PageListRow {
  id?: SectionId
  type?: PageListEntityType
  groupId?: SectionId
  name?: string
  count?: number
  page?: Document
  spacer?: true
  status?: null
  isSelectable?: true
  height: number
  y: number
}

/** The order of a list of pages: newest first where nothing else is asked. */
export function comparePages({
  sortBy = SortingOptions.UPDATED_AT,
  sortDirection = 'desc',
}: ViewOptions = {}): Comparator {
  if (sortBy === SortingOptions.MANUAL) return (a, b) => (a.order ?? 0) - (b.order ?? 0)
  const direction = sortDirection === 'desc' ? -1 : 1
  if (sortBy === SortingOptions.TITLE) return (a, b) => direction * a.title.localeCompare(b.title)
  const time = (page: Document) => new Date((page[sortBy as keyof Document] as string | undefined) ?? 0).getTime() || 0
  return (a, b) => direction * (time(a) - time(b))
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
  const folder = section ? entities.folder.byId(section) : null
  if (!folder) return 'No Folder'
  const breadcrumbs = entities.folder.getBreadcrumbs(folder.id)
  return `${breadcrumbs ? `${breadcrumbs}/` : ''}${folder.name || 'New Folder'}`
}

export function pagesOfSection(section: SectionId, pages: readonly Document[], options: ViewOptions): Document[] {
  const sorted = [...pages].sort(comparePages(options))
  if (options.groupBy === GroupingOptions.PAGE_STATUS)
    return sorted.filter(page => (page.pageStatus ?? null) === section)
  if (options.groupBy === GroupingOptions.FOLDER) return sorted.filter(page => (page.projectId ?? null) === section)
  return sorted
}

const rowHeights: Partial<Record<PageListEntityType, number>> = {
  [PageListEntityType.SECTION_HEADER]: 62,
  [PageListEntityType.PAGE]: 48,
  [PageListEntityType.PAGE_ADDER]: 48,
}
const SPACER_HEIGHT = 16

/** Every section with its pages, one below the other, each row with its place in pixels. */
export function flattenPages(
  entities: AppServices['entities'],
  pages: readonly Document[],
  options: ViewOptions,
  type: ViewType,
): PageListRow[] {
  const isGrouped = options.groupBy && options.groupBy !== GroupingOptions.NONE
  const rows = isGrouped
    ? sectionsOf(entities, options, type).flatMap(section => sectionRows(entities, section, pages, options))
    : pagesOfSection(null, pages, options).map(page => ({
        id: page.id,
        type: PageListEntityType.PAGE,
        page,
        status: null,
        isSelectable: true as const,
      }))

  let y = 0
  return [{ spacer: true as const }, ...rows].map((row: Omit<PageListRow, 'height' | 'y'>) => {
    const placed = { ...row, y, height: (row.type && rowHeights[row.type]) ?? SPACER_HEIGHT }
    y += placed.height
    return placed
  })
}

function sectionRows(
  entities: AppServices['entities'],
  section: SectionId,
  pages: readonly Document[],
  options: ViewOptions,
): Omit<PageListRow, 'height' | 'y'>[] {
  const sectionPages = pagesOfSection(section, pages, options)
  return [
    {
      id: section,
      groupId: section,
      type: PageListEntityType.SECTION_HEADER,
      name: sectionName(entities, section, options),
      count: sectionPages.length,
    },
    ...sectionPages.map(page => ({ id: page.id, type: PageListEntityType.PAGE, page })),
    { id: `${section}-adder`, type: PageListEntityType.PAGE_ADDER, groupId: section },
  ]
}
