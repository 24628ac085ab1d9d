import { addDays, endOfDay } from 'date-fns'
import {
  deserializeDatedRecord,
  deserializeEvent,
  getRecurringEventInstances,
  isInRange,
  isRecurringEvent,
  parseDayKey,
  serializeTaskDateObject,
  toDayKey,
} from '../dates'
import { plainWords } from '../pageHtml/plainWords'
import type { StoredEvent } from '../records'
import { listAskedTasks } from './listAskedTasks'
import type { KnownDays } from './readDays'
import { dayOf, personOf, statusWordsOf, toDay, typeOf } from './readProperties'
import {
  asksForDayOrStatus,
  dateKeys,
  daysAsked,
  plannedKeys,
  toPropertyFilters,
  type AskedDays,
  type PropertyFilter,
} from './toPropertyFilters'
import { asPage, firstText, isIssue, kindOf, type MyselfRecord, type VaultItem } from './VaultItem'

/** The items that pass every filter. A page also passes through a task in it that does. */
export function filterByProperties(
  items: VaultItem[],
  given: unknown,
  myself: MyselfRecord,
  days?: KnownDays,
): VaultItem[] {
  const filters = toPropertyFilters(given)
  if (filters.length === 0) return items
  const asked = daysAsked(filters)
  const passes = (item: VaultItem) => filters.every(filter => matches(filter, item, asked, myself))
  // What is asked for until a day alone is what is due by then, and the only day of an issue is that of its last change.
  const areIssuesMeant = asked.first || !asked.last || filters.some(({ key }) => key === 'type')

  return items.flatMap(item => {
    if (kindOf(item) === 'event') return occurrenceAsked(item, asked).filter(passes)
    // Users and statuses have no status of their own, and would pass wherever something is to differ.
    if (kindOf(item) !== 'page') return areIssuesMeant && isIssue(item) && passes(item) ? item : []
    const tasks = asksForDayOrStatus(filters)
      ? listAskedTasks(item, asked, days).filter(task => passes(asPage(task, item)))
      : []
    const isMeantItself = passes(item)
    if (tasks.length === 0) return isMeantItself ? item : []
    return { ...item, isMeantItself, matchingTasks: tasks.map(task => ({ ...task, text: plainWords(task.text) })) }
  })
}

function matches(filter: PropertyFilter, item: VaultItem, asked: AskedDays, myself: MyselfRecord): boolean {
  const { key, value, operation } = filter
  if (plannedKeys.includes(key)) return matchesDay(filter, item, asked)
  if (dateKeys.includes(key)) return compare([dayOf(item, key)], operation, toDay(value))
  if (key === 'assignee' || key === 'creator') return matchesPerson(filter, key, item, myself)
  if (key === 'status') return compare(statusWordsOf(item), operation, value)
  return compare([key === 'type' ? typeOf(item) : item[key]], operation, value)
}

/** What lasts several days stands on each of them, and is over after the last. */
function matchesDay({ value, operation }: PropertyFilter, item: VaultItem, { first, last }: AskedDays): boolean {
  const compareDay = (key: string, bound: unknown, day = toDay(value)) => compare([dayOf(item, key)], bound, day)
  if (operation === 'eq') return compareDay('start_date', 'lte', last) && compareDay('end_date', 'gte', first)
  return compareDay(operation === 'lte' && first ? 'start_date' : 'end_date', operation)
}

function matchesPerson(
  { value, operation }: PropertyFilter,
  role: 'assignee' | 'creator',
  item: VaultItem,
  myself: MyselfRecord,
): boolean {
  const kind = kindOf(item)
  if (kind === 'page' || kind === 'event') return true
  if (kind !== 'jira' && kind !== 'github') return compare([item[role]], operation, value)
  const ownName = firstText(myself, kind === 'jira' ? 'jira.displayName' : 'github.login')
  const wanted = (value === 'you' && ownName) || String(value)
  const withoutName = kind === 'jira' && role === 'creator' ? wanted : undefined
  return compare([personOf(item, role) ?? withoutName], operation, wanted)
}

/** `names` all say the same about the item. What has no status is no answer to what is not done. */
function compare(names: unknown[], operation: unknown, wanted: unknown): boolean {
  const isEqual = wanted !== undefined && names.includes(wanted)
  if (operation === 'eq') return isEqual
  if (operation === 'neq') return names.length > 0 && !isEqual
  const [own] = names
  const isOrdered = typeof own === typeof wanted && (typeof own === 'string' || typeof own === 'number')
  if (operation === 'gte') return isOrdered && own >= (wanted as typeof own)
  return operation === 'lte' && isOrdered && own <= (wanted as typeof own)
}

/** A repeating event as it is in the days that are asked for, if it is, or else from today on. */
function occurrenceAsked(item: VaultItem, asked: AskedDays): VaultItem[] {
  const event = { ...deserializeDatedRecord(item as unknown as StoredEvent), originalStartTime: null }
  if (!isRecurringEvent(event)) return [item]
  const today = toDayKey(new Date())
  const first = asked.first ?? (asked.last && asked.last < today ? asked.last : today)
  const start = parseDayKey(first)
  const range = { start, end: endOfDay(asked.last ? parseDayKey(asked.last) : addDays(start, 366)) }
  const exceptions = (item.exceptions as StoredEvent[] | undefined)?.map(deserializeEvent)
  const found = getRecurringEventInstances(event, range, exceptions).find(occurrence => isInRange(occurrence, range))
  if (!found) return asked.first || asked.last ? [] : [item]
  const [from, to] = [found.start, found.end].map(serializeTaskDateObject)
  return [{ ...item, start: from, end: to }]
}
