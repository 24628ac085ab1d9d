import type { Task, TaskDateObject } from '../../records'
import { parseDayKey } from '../days'
import { isAllDay, isValidDate } from '../dateObjects'
import type { CalendarRange } from '../ranges'
import { localDayNumber, utcDate, type DayNumber } from './dayNumbers'
import { localRule } from './localRule'
import type { RecurringDays } from './RecurringDays'
import { recurringDaysOf } from './recurringDaysOf'
import { daysToEnd, shiftDateObjectToOccurrence } from './shiftDateObject'

/** The days of a repeating task, or null when it does not repeat. */
export function taskRecurrenceRule(task: Task): RecurringDays | null {
  if (!task.rrule || !task.start || /^exdate/i.test(task.rrule)) return null
  const recurrence = /rrule:/i.test(task.rrule) ? task.rrule : `RRULE:${task.rrule}`
  return recurringDaysOf(localRule(recurrence, task.start), task.start)
}

/** From the day before the range to the day after it. */
export function getRecurringTaskInstances(task: Task, range: CalendarRange): Task[] {
  const days = taskRecurrenceRule(task)?.between(localDayNumber(range.start) - 1, localDayNumber(range.end) + 1) ?? []
  return days.map(day => instanceOn(task, day))
}

/** The first occurrence on that calendar day or later. */
export function nextRecurringTaskInstance(task: Task, date: Date): Task | null {
  const day = taskRecurrenceRule(task)?.next(localDayNumber(date)) ?? null
  return day === null ? null : instanceOn(task, day)
}

/** The last occurrence on that calendar day or earlier. */
export function previousRecurringTaskInstance(task: Task, date: Date): Task | null {
  const day = taskRecurrenceRule(task)?.previous(localDayNumber(date)) ?? null
  return day === null ? null : instanceOn(task, day)
}

/** A repeating task as it is on one local calendar day. */
export function createRecurringTaskInstance(task: Task, occurrence: Date): Task {
  return instanceOn(task, localDayNumber(occurrence))
}

function instanceOn(task: Task, day: DayNumber): Task {
  const id = instanceId(task.id, day)
  // For the thousands that an agenda makes, a literal with a spread takes ten times as long.
  const instance: Task & { filepath?: unknown } = Object.assign({}, task, {
    id,
    recurrentId: id,
    rrule: null,
    start: task.start && shiftDateObjectToOccurrence(task.start, day),
    end: task.start && task.end ? endOfInstance(task.start, task.end, day) : null,
    status: 'new' as const,
    canModify: true,
  })
  if ('filepath' in instance) delete instance.filepath
  return instance
}

/** An all-day task repeats as single days; a timed one may end past midnight. */
function endOfInstance(start: TaskDateObject, end: TaskDateObject, day: DayNumber): TaskDateObject {
  return isAllDay(end)
    ? shiftDateObjectToOccurrence(end, day, 1)
    : shiftDateObjectToOccurrence(end, day + daysToEnd(start, end))
}

export function recurringInstanceId(taskId: string, occurrence: Date): string {
  return instanceId(taskId, localDayNumber(occurrence))
}

function instanceId(taskId: string, day: DayNumber): string {
  const date = utcDate(day)
  const [month, dayOfMonth] = [date.getUTCMonth() + 1, date.getUTCDate()]
  return `${taskId}__${date.getUTCFullYear()}-${month < 10 ? 0 : ''}${month}-${dayOfMonth < 10 ? 0 : ''}${dayOfMonth}`
}

/** Local midnight of the day in an occurrence's id, or null for any other id. */
export function dateFromRecurringInstanceId(id: string): Date | null {
  const date = parseDayKey(id.split('__')[1] ?? '')
  return isValidDate(date) ? date : null
}
