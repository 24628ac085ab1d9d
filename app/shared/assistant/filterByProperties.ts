import { addDays } from 'date-fns'
import {
  deserializeDatedRecord,
  getRecurringEventInstances,
  isRecurringEvent,
  nextRecurringTaskInstance,
  parseDayKey,
  parseStoredDate,
  previousRecurringTaskInstance,
  serializeTaskDateObject,
} from '../dates'
import { readAttribute, taskElementPattern } from '../pageHtml/patterns'
import { plainWords } from '../pageHtml/plainWords'
import type { StoredEvent, Task, TaskDateObject } from '../records'
import { dayOf, personOf, statusWordsOf, toDay, typeOf } from './readProperties'
import { dateKeys, toPropertyFilters, type PropertyFilter } from './toPropertyFilters'
import { firstText, isIssue, kindOf, type MyselfRecord, type PageTask, type VaultItem } from './VaultItem'

/** The items that pass every filter. A page also passes through a task in it that does. */
export function filterByProperties(items: VaultItem[], given: unknown, myself: MyselfRecord): VaultItem[] {
  const filters = toPropertyFilters(given)
  if (filters.length === 0) return items
  const passes = (item: VaultItem) => filters.every(filter => matches(filter, item, myself))
  const asksForTasks = filters.some(({ key }) => ['status', 'start_date', 'end_date'].includes(key))

  return items.flatMap(item => {
    if (kindOf(item) === 'event') {
      const event = occurrenceAsked(item, filters)
      return filters.every(({ key }) => key !== 'status') && passes(event) ? event : []
    }
    // Users and statuses have no status of their own, and would pass wherever something is to differ.
    if (kindOf(item) !== 'page') return isIssue(item) && passes(item) ? item : []
    const matchingTasks = asksForTasks ? tasksOf(item, filters).filter(task => passes(asPage(task, item))) : []
    if (matchingTasks.length > 0) return { ...item, matchingTasks }
    return passes(item) ? item : []
  })
}

function matches(filter: PropertyFilter, item: VaultItem, myself: MyselfRecord): boolean {
  const { key, value, operation } = filter
  if (dateKeys.includes(key)) return compare([dayOf(item, key)], operation, toDay(value))
  if (key === 'assignee' || key === 'creator') return matchesPerson(filter, key, item, myself)
  if (key === 'status') return compare(statusWordsOf(item), operation, value)
  return compare([key === 'type' ? typeOf(item) : item[key]], operation, value)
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

/** `names` all say the same about the item. */
function compare(names: unknown[], operation: unknown, wanted: unknown): boolean {
  const isEqual = wanted !== undefined && names.includes(wanted)
  if (operation === 'eq') return isEqual
  if (operation === 'neq') return !isEqual
  const [own] = names
  const isOrdered = typeof own === typeof wanted && (typeof own === 'string' || typeof own === 'number')
  if (operation === 'gte') return isOrdered && own >= (wanted as typeof own)
  return operation === 'lte' && isOrdered && own <= (wanted as typeof own)
}

function tasksOf({ content, archived, template }: VaultItem, filters: PropertyFilter[]): PageTask[] {
  if (typeof content !== 'string' || archived || template) return []
  return [...content.matchAll(taskElementPattern)].map(([, attributes = '', text = '']) => {
    const start = parseStoredDate(readAttribute(attributes, 'start'))
    const rrule = readAttribute(attributes, 'rrule')
    const end = rrule ? null : parseStoredDate(readAttribute(attributes, 'end'))
    return {
      text: plainWords(text),
      completed: readAttribute(attributes, 'completed') === 'true',
      start: serializeTaskDateObject(start && rrule ? occurrenceOf({ start, rrule }, filters) : start),
      ...(end && { end: serializeTaskDateObject(end) }),
    }
  })
}

/** A repeating event as it is in the days that are asked for. */
function occurrenceAsked(item: VaultItem, filters: PropertyFilter[]): VaultItem {
  const asked = filters.filter(({ key }) => key === 'start_date' || key === 'end_date')
  const days = asked.flatMap(({ value }) => toDay(value) ?? []).sort()
  const event = { ...deserializeDatedRecord(item as unknown as StoredEvent), originalStartTime: null }
  if (days.length === 0 || !isRecurringEvent(event)) return item
  const first = parseDayKey(days[0]!)
  const isOpen = asked.every(({ operation }) => operation === 'gte')
  const range = { start: first, end: isOpen ? addDays(first, 366) : parseDayKey(days.at(-1)!) }
  const found = getRecurringEventInstances(event, range).find(
    ({ start }) => toDay(firstText(serializeTaskDateObject(start), 'date', 'dateTime'))! >= days[0]!,
  )
  if (!found) return item
  const [start, end] = [found.start, found.end].map(serializeTaskDateObject)
  return { ...item, start, end, recurrence: null }
}

/** When a repeating task comes first in the days that are asked for, or else last before them. */
function occurrenceOf({ start, rrule }: { start: TaskDateObject; rrule: string }, filters: PropertyFilter[]) {
  const task: Task = { id: '', text: '', completed: false, start, rrule }
  const dayWith = (...operations: string[]) => {
    const asked = filters.find(({ key, operation }) => key.endsWith('_date') && operations.includes(String(operation)))
    const day = toDay(asked?.value)
    return day && parseDayKey(day)
  }
  const [first, last] = [dayWith('eq', 'gte'), dayWith('lte')]
  const found = first ? nextRecurringTaskInstance(task, first) : last && previousRecurringTaskInstance(task, last)
  return (found || task).start
}

/** A task without a date of its own has that of its page. */
function asPage({ completed, start }: PageTask, page: VaultItem): VaultItem {
  return { ...page, pageStatus: completed ? 'done' : 'todo', start: start ?? page.start }
}
