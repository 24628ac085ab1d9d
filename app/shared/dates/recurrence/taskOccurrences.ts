import type { Task, TaskDateObject } from '../../records'
import { toDayKey, parseDayKey } from '../days'
import { isAllDay, isValidDate } from '../dateObjects'
import type { CalendarRange } from '../ranges'
import { localDayNumber, localMidnight } from './dayNumbers'
import type { RecurringDays } from './RecurringDays'
import { recurringDaysOf } from './recurringDaysOf'
import { daysToEnd, shiftToDayNumber } from './shiftDateObject'

/** The days of a repeating task, or null when it does not repeat. */
export function taskRecurrenceRule(task: Task): RecurringDays | null {
  if (!task.rrule || !task.start || /^exdate/i.test(task.rrule)) return null
  const recurrence = /rrule:/i.test(task.rrule) ? task.rrule : `RRULE:${task.rrule}`
  return recurringDaysOf(recurrence, task.start)
}

/** From the day before the range to the day after it. */
export function getRecurringTaskInstances(task: Task, range: CalendarRange): Task[] {
  const days = taskRecurrenceRule(task)?.between(localDayNumber(range.start) - 1, localDayNumber(range.end) + 1) ?? []
  return days.map(day => createRecurringTaskInstance(task, localMidnight(day)))
}

/** The first occurrence on that calendar day or later. */
export function nextRecurringTaskInstance(task: Task, date: Date): Task | null {
  const day = taskRecurrenceRule(task)?.next(localDayNumber(date)) ?? null
  return day === null ? null : createRecurringTaskInstance(task, localMidnight(day))
}

/** The last occurrence on that calendar day or earlier. */
export function previousRecurringTaskInstance(task: Task, date: Date): Task | null {
  const day = taskRecurrenceRule(task)?.previous(localDayNumber(date)) ?? null
  return day === null ? null : createRecurringTaskInstance(task, localMidnight(day))
}

/** A repeating task as it is on one local calendar day. */
export function createRecurringTaskInstance(task: Task, occurrence: Date): Task {
  const id = recurringInstanceId(task.id, occurrence)
  // For the thousands that an agenda makes, a literal with a spread takes ten times as long.
  const instance: Task & { filepath?: unknown } = Object.assign({}, task, {
    id,
    recurrentId: id,
    rrule: null,
    start: task.start && shiftToDayNumber(task.start, localDayNumber(occurrence)),
    end: task.start && task.end ? endOfOccurrence(task.start, task.end, occurrence) : null,
    status: 'new' as const,
    canModify: true,
  })
  if ('filepath' in instance) delete instance.filepath
  return instance
}

/** An all-day task repeats as single days: its list shows a task on the day on which it ends. */
function endOfOccurrence(start: TaskDateObject, end: TaskDateObject, occurrence: Date): TaskDateObject {
  const day = localDayNumber(occurrence)
  return isAllDay(end) ? shiftToDayNumber(end, day, 1) : shiftToDayNumber(end, day + daysToEnd(start, end))
}

export function recurringInstanceId(taskId: string, occurrence: Date): string {
  return `${taskId}__${toDayKey(occurrence)}`
}

/** Local midnight of the day in an occurrence's id, or null for any other id. */
export function dateFromRecurringInstanceId(id: string): Date | null {
  const date = parseDayKey(id.split('__')[1] ?? '')
  return isValidDate(date) ? date : null
}
