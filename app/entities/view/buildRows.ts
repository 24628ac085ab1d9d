import { PageListEntityType } from '@/shared/constants'
import type { Document } from '@/shared/records'
import { PageListRowHeight, type PageListRow, type SectionId } from './PageListRow'
import { placeRows } from './placedRows'

export interface Section {
  id: SectionId
  name: string
  collapsed: boolean
}

export interface ListContent {
  pages: readonly Document[]
  /** Null for a list without sections. */
  sections: readonly Section[] | null
  sectionOf: (page: Document) => SectionId
  /** Sorts the pages of a section, or all. */
  sort: (pages: readonly Document[], section: SectionId) => readonly Document[]
  /** The ids of the tasks that are listed under a page; null for a list of pages only. */
  tasksOf: ((page: Document) => readonly string[]) | null
  isEditing: boolean
  /** A person narrows the list: sections without pages are left out. */
  isFiltered: boolean
  canAddPages: boolean
}

/** The last rows for each sorted list of pages. After a change the list is a new one, so rows are never out of date. */
const plainLists = new WeakMap<readonly Document[], { state: string; rows: PageListRow[] }>()

/** The rows of a list, one below the other: its header, its sections with their pages, and places for new pages. */
export function buildRows(content: ListContent): PageListRow[] {
  const { sections, tasksOf, isEditing, isFiltered, canAddPages } = content
  if (sections || tasksOf) return newRows(content)

  const sorted = content.sort(content.pages, null)
  const state = [isEditing, isFiltered, canAddPages].join()
  let list = plainLists.get(sorted)
  if (list?.state !== state) plainLists.set(sorted, (list = { state, rows: newRows(content) }))
  return list.rows
}

const mobileHeights: Partial<Record<PageListEntityType, number>> = {
  [PageListEntityType.HEADER]: 16,
  [PageListEntityType.SECTION_HEADER]: 62,
}
const MOBILE_ROW_HEIGHT = 48

/** The same rows in the heights of a phone. There the header is only some space. */
export function buildMobileRows(
  content: Pick<ListContent, 'pages' | 'sections' | 'sectionOf' | 'sort'>,
): PageListRow[] {
  const rows = newRows({ ...content, tasksOf: null, isEditing: false, isFiltered: false, canAddPages: false })
  return placeRows(
    rows.map(row => {
      const spacer = row.type === PageListEntityType.HEADER
      return { ...row, spacer, height: mobileHeights[row.type] ?? MOBILE_ROW_HEIGHT }
    }),
  )
}

function newRows(content: ListContent): PageListRow[] {
  const { pages, sections, canAddPages } = content
  const rows = sections ? sectionRows(content, sections) : pageRows(content, pages, null)
  if (!sections && canAddPages) rows.push(adderRow('global-adder', null))
  const count = sections ? rows.reduce((sum, row) => sum + (row.count ?? 0), 0) : pages.length
  return placeRows([headerRow(content, count), ...rows])
}

function sectionRows(content: ListContent, sections: readonly Section[]): PageListRow[] {
  const bySection = groupPages(content)
  return sections.flatMap(({ id, name, collapsed }) => {
    const pages = bySection.get(id) ?? []
    if (content.isFiltered && pages.length === 0) return []
    const header = sectionRow({ id, name, collapsed }, pages.length)
    if (collapsed) return [header]
    const rows = pageRows(content, pages, id)
    return [header, ...rows, adderRow(`${id}-adder`, id)]
  })
}

function groupPages({ pages, sectionOf }: ListContent): Map<SectionId, Document[]> {
  const groups = new Map<SectionId, Document[]>()
  for (const page of pages) {
    const section = sectionOf(page)
    const group = groups.get(section)
    if (group) group.push(page)
    else groups.set(section, [page])
  }
  return groups
}

function pageRows({ sort, tasksOf }: ListContent, pages: readonly Document[], groupId: SectionId): PageListRow[] {
  const rows: PageListRow[] = []
  for (const page of sort(pages, groupId)) {
    rows.push(pageRow(page, groupId))
    for (const taskId of tasksOf?.(page) ?? []) rows.push(taskRow(page.id, taskId))
  }
  return rows
}

/** The header is drawn also for an empty list. */
function headerRow({ isEditing, isFiltered }: ListContent, count: number): PageListRow {
  const { EDIT_HEADER, HEADER, BANNERS } = PageListRowHeight
  const height = isEditing ? EDIT_HEADER : HEADER + (isFiltered ? BANNERS : 0)
  return { key: 'header', id: 'header', type: PageListEntityType.HEADER, isSelectable: false, height, y: 0, count }
}

function sectionRow({ id, name, collapsed }: Section, count: number): PageListRow {
  return {
    key: `section-${id}`,
    id,
    type: PageListEntityType.SECTION_HEADER,
    isSelectable: true,
    height: PageListRowHeight.STATUS,
    y: 0,
    groupId: id,
    name,
    collapsed,
    count,
  }
}

function pageRow(page: Document, groupId: SectionId): PageListRow {
  const { id } = page
  const type = PageListEntityType.PAGE
  return { key: id, id, type, isSelectable: true, height: PageListRowHeight.PAGE, y: 0, groupId, page }
}

function taskRow(pageId: string, id: string): PageListRow {
  const key = `${pageId}-${id}`
  return { key, id, type: PageListEntityType.TASK, isSelectable: true, height: PageListRowHeight.TASK, y: 0 }
}

/** The row that adds a page. */
function adderRow(id: string, groupId: SectionId): PageListRow {
  const type = PageListEntityType.PAGE_ADDER
  return { key: id, id, type, isSelectable: true, height: PageListRowHeight.ADDER, y: 0, groupId }
}
