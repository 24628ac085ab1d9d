import { differenceInCalendarDays, startOfToday } from 'date-fns'
import { moveTaskToDay, spanAtTimes } from '@/entities/task/taskDates'
import { extractDate, isAllDay, localRule, ruleOnOtherDay, type Dated } from '@/shared/dates'
import type { Task } from '@/shared/records'

export type TaskDates = Dated & { rrule: string | null }

/**
 * What is typed behind the date of a task joins it. "Friday" and then "at 5" is friday at 5: an hour keeps the day and the
 * repetition, a day keeps the hour, and a repetition keeps the hour, and the day if it names none.
 */
export function joinTypedDate(task: Task, typed: TaskDates, namesDay: boolean): TaskDates {
  const [day, typedDay, typedEnd] = [task.start, typed.start, typed.end].map(extractDate)
  if (!day || !typedDay) return typed
  const isHour = !isAllDay(typed.start)
  // Behind a day that is past, an hour means the next time that a clock shows it.
  const isOver = !task.rrule && !typed.rrule && day < startOfToday()
  const isSpan = !isHour && typedEnd && differenceInCalendarDays(typedEnd, typedDay) > 1
  if (isSpan || (!namesDay && isOver)) return typed

  const { start, end, rrule } = namesDay ? moveTaskToDay(task, typedDay) : withLocalRule(task)
  return {
    ...(isHour ? spanAtTimes({ start }, { start: typedDay, end: typedEnd ?? null }) : { start, end }),
    rrule: typed.rrule && !namesDay ? ruleOnOtherDay(typed.rrule, typedDay, day) : (typed.rrule ?? rrule ?? null),
  }
}

/** Only the hour that the task had until now tells in which time zone its rule was written. */
function withLocalRule(task: Task): Task {
  return task.rrule ? { ...task, rrule: localRule(task.rrule, task.start) } : task
}
