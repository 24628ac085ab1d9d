import { addDays, isSameDay, isSameMonth } from 'date-fns'

const weekdays = ['MO', 'TU', 'WE', 'TH', 'FR', 'SA', 'SU']
export const workingDays = weekdays.slice(0, 5).join()
const codeOf = (day: Date) => weekdays[(day.getDay() + 6) % 7]!

/**
 * The rule of a task or event whose first day moves: "every week on Mon" becomes "on Tue". Otherwise it would not come on
 * the day where the person put it. Of several days only that one moves.
 */
export function ruleOnOtherDay(rule: string, from: Date, to: Date): string {
  if (isSameDay(from, to) || /BYSETPOS|BYYEARDAY|BYWEEKNO/i.test(rule)) return rule
  const isYearly = /FREQ=YEARLY/i.test(rule)
  if (isYearly && /BY(?:WEEK)?DAY/i.test(rule)) return rule
  return rule
    .replace(/(?<=;BY(?:WEEK)?DAY=)[^;]+/i, days => moveWeekdays(days.toUpperCase(), from, to))
    .replace(/(?<=;BYMONTHDAY=)[^;]+/i, days => moveMonthDays(days, from, to))
    .replace(/(?<=;BYMONTH=)\d+(?=;|$)/i, month => (isYearly ? String(to.getMonth() + 1) : month))
}

/** All days of a week move along when their hour belongs to another day on the clock that the series follows. */
export function ruleDaysLater(rule: string, days: number): string {
  const later = (code: string) => weekdays[(weekdays.indexOf(code) + days + 7) % 7]!
  return rule.replace(/(?<=FREQ=WEEKLY;(?:.*;)?BYDAY=)[A-Z,]+/, codes => inOrder(codes.split(',').map(later)))
}

function moveWeekdays(days: string, from: Date, to: Date): string {
  const codes = days.split(',')
  const place = /^[+-]?\d+/.exec(days)?.[0]
  if (place && codes.length > 1) return days
  if (place) return `${placeInMonth(to, Number(place) < 0)}${codeOf(to)}`
  // Who works on every weekday still does so after a friday's work was done on a saturday.
  const others = days === workingDays ? codes : codes.filter(code => code !== codeOf(from))
  if (codes.includes(codeOf(to))) return days
  return inOrder(codes.length === 1 ? [codeOf(to)] : [...others, codeOf(to)])
}

function inOrder(codes: string[]): string {
  return codes.toSorted((a, b) => weekdays.indexOf(a) - weekdays.indexOf(b)).join()
}

/** -1 for the last one, where the rule counts from the end. */
function placeInMonth(day: Date, isFromEnd: boolean): number {
  return isFromEnd && !isSameMonth(day, addDays(day, 7)) ? -1 : Math.ceil(day.getDate() / 7)
}

function moveMonthDays(days: string, from: Date, to: Date): string {
  const numbers = days.split(',').map(Number)
  const isLast = !isSameMonth(to, addDays(to, 1))
  if (numbers.includes(to.getDate()) || (isLast && numbers.includes(-1))) return days
  if (numbers.length === 1) return String(to.getDate())
  return [...numbers.filter(number => number !== from.getDate()), to.getDate()].toSorted((a, b) => a - b).join()
}
