import { addDays, differenceInCalendarDays, endOfDay } from 'date-fns'
import { formatInstanceDate, parseInstanceDate, ruleDaysLater, ruleOnOtherDay } from '@/shared/dates'
import { localDayNumber } from '@/shared/dates/recurrence/dayNumbers'
import { recurringDaysOf } from '@/shared/dates/recurrence/recurringDaysOf'
import { recurrencePresets } from '../dates/recurrencePresets'
import { onOwnClock, type EventDraft } from './EventDraft'

/** The presets for repeating, written as other calendars read them. */
export function eventPresets(day: Date): { rule: string; label: string }[] {
  return recurrencePresets(day).map(({ rule, text, detail }) => ({
    rule: rule.replace('BYWEEKDAY', 'BYDAY'),
    label: detail ? `${text} ${detail}` : text,
  }))
}

export function withoutEnd(rule: string): string {
  return rule.replace(/;(?:UNTIL|COUNT)=[^;]*/gi, '')
}

export function lastDayOf(rule: string): Date | null {
  return parseInstanceDate(/UNTIL=([^;]+)/i.exec(rule)?.[1] ?? '')
}

export function withLastDay(rule: string, day: Date | null, allDay: boolean): string {
  if (!day) return withoutEnd(rule)
  return `${withoutEnd(rule)};UNTIL=${formatInstanceDate(allDay ? { date: day } : { dateTime: endOfDay(day) })}`
}

/**
 * Writes the end of a rule anew when its event turns to whole days, or back. It is a date for whole days and a moment
 * for hours, and west of Greenwich that moment already has the next date.
 */
export function ruleForWholeDays(rule: string, allDay: boolean): string {
  const lastDay = lastDayOf(rule)
  return lastDay ? withLastDay(rule, lastDay, allDay) : rule
}

/**
 * Moves the days of a rule when the event gets another start. The rule names days by the clock that the event follows,
 * and that can come to another day while the person's own does not. Example: an evening in Los Angeles is the next
 * morning in Berlin.
 */
export function ruleFromStart(draft: EventDraft & { rule: string }, start: Date): string {
  const [from, to] = [onOwnClock(draft, draft.start), onOwnClock(draft, start)]
  const daysByClock = differenceInCalendarDays(to, from) - differenceInCalendarDays(start, draft.start)
  const rule = ruleDaysLater(draft.rule, daysByClock)
  return ruleOnOtherDay(rule, addDays(from, daysByClock), to)
}

/** Days until the first one that the rule allows. "Every weekday" that is set on a Saturday begins two days later. */
export function daysToFirst(rule: string, start: Date): number {
  const day = localDayNumber(start)
  return (recurringDaysOf(rule, { dateTime: start })?.next(day) ?? day) - day
}
