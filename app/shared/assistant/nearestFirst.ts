import { orderBy } from 'lodash-es'
import { toDayKey } from '../dates/days'
import { dayOf } from './readProperties'
import { asPage, firstText, isIssue, type VaultItem } from './VaultItem'

/** The nearest day comes first. What has none comes last, the latest change before the others. */
export function nearestFirst(items: VaultItem[]): VaultItem[] {
  const lastChange = (item: VaultItem) => dayOf(item, 'updated_at') ?? ''
  const nameOf = (item: VaultItem) => firstText(item, 'title', 'summary')
  // The only day of an issue is that of its last change, whoever made it.
  const ordered = orderBy(items, [isIssue, nearestDayOf, lastChange, nameOf], ['asc', 'asc', 'desc', 'asc'])
  return ordered.map(item => {
    if (!item.matchingTasks) return item
    return { ...item, matchingTasks: orderBy(item.matchingTasks, task => distanceOf(asPage(task, item))) }
  })
}

function nearestDayOf(item: VaultItem): number {
  const tasks = (item.matchingTasks ?? []).map(task => asPage(task, item))
  return Math.min(...[...tasks, ...(item.isMeantItself === false ? [] : [item])].map(distanceOf))
}

/** How long it is from today to the days of the item. */
function distanceOf(item: VaultItem): number {
  const [first, last] = [dayOf(item, 'start_date'), dayOf(item, 'end_date')]
  if (!first || !last) return Infinity
  const today = Date.parse(toDayKey(new Date()))
  return Math.max(Date.parse(first) - today, today - Date.parse(last), 0)
}
