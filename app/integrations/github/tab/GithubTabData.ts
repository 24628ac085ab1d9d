/**
 * Describes the options of the GitHub tab and gives their defaults. Each list keeps its own
 * account filter and collapsed sections under its name, while the sort order, the displayed
 * properties and the outer `filterBy` exist once for the whole tab.
 */
export type ListName = 'recent' | 'issues' | 'pulls'
export type SectionId = 'open' | 'closed' | 'all'
export type AccountFilter = 'created' | 'assigned' | 'mentioned' | 'review' | 'all'

/** A section is true while it is collapsed. */
type ListOptions = { filterBy: AccountFilter } & Partial<Record<SectionId, boolean>>

export interface GithubTabData extends Record<ListName, ListOptions> {
  activeTab: ListName
  /** Which items the recent list shows. */
  filterBy: 'all' | 'notification'
  sortBy: 'title' | 'updatedAt' | 'createdAt'
  sortDirection: 'asc' | 'desc'
  displayProperties: string[]
  selectedDisplayProperties: string[]
}

/**
 * Makes new objects and arrays on each call, so changing one result leaves the others as they
 * were.
 */
export function newGithubTabData(): GithubTabData {
  return {
    activeTab: 'recent',
    filterBy: 'all',
    recent: { filterBy: 'all', all: false },
    issues: { filterBy: 'all', open: false, closed: false },
    pulls: { filterBy: 'all', open: false, closed: false },
    sortBy: 'updatedAt',
    sortDirection: 'desc',
    displayProperties: ['repository', 'number', 'links', 'comments', 'labels', 'status'],
    selectedDisplayProperties: ['repository', 'number', 'labels', 'status'],
  }
}
