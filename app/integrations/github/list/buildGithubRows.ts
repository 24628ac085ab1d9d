/*
 * Turns the loaded GitHub items into the rows of the tab's list. `getOrderedResults` sorts,
 * `filterItems` keeps what suits the active list, the account and the query, and `buildGithubRows`
 * adds section headers and heights. The last step keeps the order it is given, so sorting has to
 * come before it. None of the functions changes the array passed in.
 */
import { isAssignedTo, isCreatedBy, isInReview, isMentioned } from '@/entities/github/accountFilters'
import { getFormattedStatus } from '@/entities/github/statusTexts'
import { getRepositoryName, GithubState, isGithubPullRequest, type GithubItem, type GithubUser } from '@/shared/github'
import { compareNames } from '@/shared/names/compareNames'
import type { ListRow } from '../../list/useListSelection'
import type { GithubTabData, SectionId } from '../tab/GithubTabData'

/**
 * An open section with two items is 47 + 32 + (32 + 14) = 125 high, a collapsed one 47.
 */
const GithubRowHeight = { HEADER: 47, ITEM_DESKTOP: 32, AFTER_LAST: 14 }

export interface GithubTabRow extends ListRow {
  item?: GithubItem
  section?: { id: SectionId; count: number; collapsed: boolean }
}

interface Viewer {
  account: GithubUser | null
  teamIds: ReadonlySet<number>
}

const accountFilters = {
  created: isCreatedBy,
  assigned: isAssignedTo,
  mentioned: isMentioned,
  review: isInReview,
  all: () => true,
}
/** The texts in which items are searched. A changed item is a new record, and gets a new text. */
const searchTexts = new WeakMap<GithubItem, string>()

export function getOrderedResults(items: GithubItem[], sortBy: string, direction: string): GithubItem[] {
  // Any sort key but 'createdAt' and 'title' sorts by the time of the last update.
  const field = sortBy === 'createdAt' ? 'created_at' : 'updated_at'
  // GitHub's times are all in one zone and form, so their texts are in order.
  const byTime = (a: GithubItem, b: GithubItem) => (a[field] < b[field] ? -1 : Number(a[field] > b[field]))
  const sorted = [...items].sort(sortBy === 'title' ? (a, b) => compareNames(a.title, b.title) : byTime)
  // Reversing turns ties around too: items that compare as equal stand in the opposite of their
  // given order.
  return direction === 'asc' ? sorted : sorted.reverse()
}

/** The items of the active list, with those in collapsed sections. */
export function filterItems(
  items: GithubItem[],
  data: GithubTabData,
  query: string,
  { account, teamIds }: Viewer,
): GithubItem[] {
  const { activeTab } = data
  // ' Fix  Login' gives 'fix' and 'login'. An item must contain both, in any order and also inside
  // longer words. An empty query gives no tokens and so lets every item through.
  const tokens = query.toLowerCase().match(/\S+/g) ?? []
  // A stored filter that has no function here falls back to showing all. Without an account the
  // filter is not applied, as there is nobody to compare with.
  const groupFilter = accountFilters[data[activeTab].filterBy] ?? accountFilters.all
  // The recent list mixes issues and pull requests, and can be narrowed to items with a
  // notification. The other two lists split the items by kind.
  const isListed = (item: GithubItem) =>
    activeTab === 'recent'
      ? data.filterBy !== 'notification' || item.velnorMeta?.notification
      : isGithubPullRequest(item) === (activeTab === 'pulls')
  return items.filter(
    item =>
      isListed(item) &&
      (!account || groupFilter(item, account, teamIds)) &&
      tokens.every(token => searchTextOf(item).includes(token)),
  )
}

function searchTextOf(item: GithubItem): string {
  let text = searchTexts.get(item)
  // Built once for each record and then reused on every keystroke. Changing an item in place would
  // leave its old text in use.
  if (text === undefined) {
    const { number, title, state, labels } = item
    const parts = [
      getRepositoryName(item),
      number,
      title,
      getFormattedStatus(item),
      state,
      ...labels.map(({ name }) => name),
    ]
    searchTexts.set(item, (text = parts.join(' ').toLowerCase()))
  }
  return text
}

export function buildGithubRows(items: GithubItem[], data: GithubTabData): GithubTabRow[] {
  const { HEADER, ITEM_DESKTOP, AFTER_LAST } = GithubRowHeight
  const toRow = (item: GithubItem): GithubTabRow => ({ key: item.id, height: ITEM_DESKTOP, item })

  function sectionOf(id: SectionId, members: GithubItem[]): GithubTabRow[] {
    const collapsed = Boolean(data[data.activeTab][id])
    // The header still counts the hidden items of a collapsed section.
    const rows = collapsed ? [] : members.map(toRow)
    // The space below a section is part of its last row. `toRow` makes a new object each time, so
    // the height does not add up over repeated calls.
    if (rows.length > 0) rows.at(-1)!.height += AFTER_LAST
    return [{ key: id, height: HEADER, section: { id, count: members.length, collapsed } }, ...rows]
  }

  // The recent list has a header only while it is collapsed, and then the header is its only row.
  // Open, it is a plain list without the extra space at its end.
  if (data.activeTab === 'recent') return data.recent.all ? sectionOf('all', items) : items.map(toRow)
  // Each state gets its header even when no item has it, with a count of 0.
  return Object.values(GithubState).flatMap(id =>
    sectionOf(
      id,
      items.filter(({ state }) => state === id),
    ),
  )
}
