import type { TaskDateObject } from '../../records'
import { dayNumberInZone, localDayNumber, localMidnight } from './dayNumbers'
import { recurringDaysOf } from './recurringDaysOf'
import { ruleDaysLater, ruleOnOtherDay, workingDays } from './ruleOnOtherDay'

/** There are two days on Earth at a moment. One is here, the other at one of these. */
const westAndEast = ['-10:00', '+13:00']

const monthDay = /(?<=FREQ=MONTHLY;(?:.*;)?BYMONTHDAY=)\d+(?=;|$)/i

/**
 * The rule of a task as it reads where one is. It names the days of the place where it was written, and Monday evening in
 * New York is Tuesday in Berlin. A task starts on a day of its rule, so the start tells which day was meant.
 */
export function localRule(rule: string, start: TaskDateObject | null | undefined): string {
  const moment = start?.dateTime
  // "Every weekday" may be chosen on a Saturday.
  if (!moment || !/DAY=/i.test(rule) || rule.includes(workingDays) || comesOn(rule, moment, start)) return rule

  const meant = westAndEast
    .map(zone => localMidnight(dayNumberInZone(moment, zone)))
    .find(date => comesOn(rule, date, { date }))
  if (!meant) return rule
  const moved = ruleDaysLater(rule, localDayNumber(moment) - localDayNumber(meant))
  if (moved !== rule) return moved
  const onOtherDay = ruleOnOtherDay(rule, meant, moment)
  // The day before the first of a month is its last one, whatever its number.
  return meant.getDate() === 1 && moment < meant ? onOtherDay.replace(monthDay, '-1') : onOtherDay
}

function comesOn(rule: string, date: Date, start: TaskDateObject): boolean {
  const day = localDayNumber(date)
  return recurringDaysOf(rule, start)?.next(day) === day
}
