import { addDays } from 'date-fns'
import { uniqBy } from 'lodash-es'
import {
  createRecurringTaskInstance,
  extractDate,
  nextRecurringTaskInstance,
  parseDayKey,
  parseStoredDate,
  previousRecurringTaskInstance,
  serializeTaskDateObject,
  taskRecurrenceRule,
  toDayKey,
} from '../dates'
import { findTasks } from '../pageHtml/findInPage'
import type { Task } from '../records'
import type { KnownDays, SettledDay } from './readDays'
import { dayOf } from './readProperties'
import type { AskedDays } from './toPropertyFilters'
import type { PageTask, VaultItem } from './VaultItem'

/**
 * The tasks of a page that can be meant. Without a first day, those of earlier days are what has been left undone: there
 * the same counts as in the list of what is overdue.
 */
export function listAskedTasks(page: VaultItem, { first, last }: AskedDays, days?: KnownDays): PageTask[] {
  const { content, archived, template } = page
  if (typeof content !== 'string' || archived || template) return []
  const day = dayOf(page, 'end_date')
  const isOfEarlierDay = day !== undefined && day < toDayKey(new Date())
  const isLeftOver = ({ id, start, completed }: Task) =>
    !first && !completed && (days?.over.has(id) || (last !== undefined && isOfEarlierDay && !start))

  return findTasks(content)
    .filter(({ text }) => text.trim())
    .map((task): Task => ({ ...task, start: parseStoredDate(task.start), end: parseStoredDate(task.end) }))
    .filter(task => !isLeftOver(task))
    .flatMap(task => (taskRecurrenceRule(task) ? occurrencesOf(task, first, days?.settled[task.id]) : task))
    .map(({ text, completed, start, end, rrule }) => ({
      text,
      completed,
      start: serializeTaskDateObject(start),
      end: serializeTaskDateObject(end),
      rrule,
    }))
}

/**
 * A repeating task as it was done, day by day, and as it is to be done next: from the first day that is asked for, or
 * else from today, and then also the last time if that was missed. What comes again today was not.
 */
function occurrencesOf(task: Task, first: string | undefined, settled: SettledDay[] = []): Task[] {
  const done = settled.flatMap(({ day, isDone }) =>
    isDone ? { ...createRecurringTaskInstance(task, parseDayKey(day)), completed: true } : [],
  )
  if (task.completed) return done

  const today = new Date()
  const days = new Set(settled.map(({ day }) => day))
  const isSettled = ({ start }: Task) => days.has(toDayKey(extractDate(start)!))
  const last = first ? null : previousRecurringTaskInstance(task, today)
  let next = nextRecurringTaskInstance(task, first ? parseDayKey(first) : today)
  while (next && isSettled(next)) next = nextRecurringTaskInstance(task, addDays(extractDate(next.start)!, 1))
  const open = [last && !isSettled(last) ? last : [], next ?? []].flat()
  return [...done, ...uniqBy(open, 'id').map(occurrence => ({ ...occurrence, rrule: task.rrule }))]
}
