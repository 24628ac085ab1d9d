import { addDays, addMinutes, differenceInMinutes, subMilliseconds } from 'date-fns'
import {
  copyTimeOfDay,
  extractDate,
  isAllDay,
  localRule,
  localTimeZone,
  previousRecurringTaskInstance,
  ruleOnOtherDay,
} from '@/shared/dates'
import type { Task, TaskDateObject } from '@/shared/records'

export interface TaskSpan {
  start?: TaskDateObject | null
  end?: TaskDateObject | null
}

/**
 * A copy of the task, moved to another day. Of a repeating task, its latest occurrence moves there and its rule follows.
 */
export function moveTaskToDay(task: Task, day: Date): Task {
  const last = task.rrule ? previousRecurringTaskInstance(task, new Date()) : null
  const from = extractDate((last ?? task).start)
  return {
    ...task,
    ...moveSpanToDay(task, day),
    ...(task.rrule && from && { rrule: ruleOnOtherDay(localRule(task.rrule, task.start), from, day) }),
  }
}

/** The task's span moved to another day: its times and its length stay. */
export function moveSpanToDay({ start, end }: TaskSpan, day: Date): TaskSpan {
  const oldStart = extractDate(start)
  if (!start || !oldStart) return { start: moment(startOfDay(day), true), end: null }

  const allDay = isAllDay(start)
  const newStart = copyTimeOfDay(startOfDay(day), oldStart)
  const oldEnd = extractDate(end)
  return {
    start: { ...start, ...moment(newStart, allDay) },
    end: oldEnd ? { ...end, ...moment(endAfter(newStart, oldStart, oldEnd, allDay), allDay) } : null,
  }
}

/** The given times of day on the task's own day, or today. */
export function spanAtTimes(task: TaskSpan, times: { start: Date; end: Date | null }): TaskSpan {
  const day = startOfDay(extractDate(task.start) ?? new Date())
  const start = copyTimeOfDay(day, times.start)
  const end = times.end && addMinutes(start, Math.max(0, differenceInMinutes(times.end, times.start)))
  return { start: moment(start, false), end: end && moment(end, false) }
}

/** The same days without their times. */
export function spanWithoutTimes({ start, end }: TaskSpan): TaskSpan {
  const startDate = extractDate(start)
  const endDate = extractDate(end)
  if (!startDate) return { start: null, end: null }
  const firstDay = startOfDay(startDate)
  // An end at midnight does not reach into the next day.
  const afterLastDay = endDate && (isAllDay(end) ? endDate : addDays(startOfDay(subMilliseconds(endDate, 1)), 1))
  const isOneDay = !afterLastDay || afterLastDay.getTime() <= addDays(firstDay, 1).getTime()
  return { start: moment(firstDay, true), end: isOneDay ? null : moment(afterLastDay, true) }
}

function moment(date: Date, allDay: boolean): TaskDateObject {
  const timeZone = localTimeZone()
  return allDay ? { date, dateTime: null, timeZone } : { date: null, dateTime: date, timeZone }
}

/** Whole days stay whole days when the clocks change in between. */
function endAfter(newStart: Date, oldStart: Date, oldEnd: Date, allDay: boolean): Date {
  if (!allDay) return addMinutes(newStart, differenceInMinutes(oldEnd, oldStart))
  const days = Math.round((oldEnd.getTime() - oldStart.getTime()) / 86_400_000)
  return addDays(newStart, days)
}

function startOfDay(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate())
}
