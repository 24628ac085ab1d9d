/*
 * Turns one day into a fixed list of repeat rules with the words to show for them. Weekday, day of
 * the month and week of the month are worked out once and go into both text and rule, so the two
 * agree.
 */
import { format } from 'date-fns'

export interface RecurrencePreset {
  rule: string
  text: string
  /** What the rule takes from the day of the task. */
  detail?: string
}

const ordinals = ['1st', '2nd', '3rd', '4th', '5th']

/** What most repeating tasks do, beginning on the given day. */
export function recurrencePresets(day: Date): RecurrencePreset[] {
  const weekday = format(day, 'EEE')
  // Six letters give the two-letter weekday, "Fr", which becomes the code "FR" of the rule.
  const weekdayCode = format(day, 'EEEEEE').toUpperCase()
  const monthDay = day.getDate()
  // Days 1 to 7 give 1 and days 29 to 31 give 5, which is why five ordinals are enough.
  const week = Math.ceil(monthDay / 7)
  const onWeekday = `on ${weekday}`

  return [
    { text: 'Every day', rule: 'RRULE:FREQ=DAILY' },
    { text: 'Every weekday', detail: 'Mon - Fri', rule: 'RRULE:FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR' },
    { text: 'Every week', detail: onWeekday, rule: `RRULE:FREQ=WEEKLY;BYDAY=${weekdayCode}` },
    { text: 'Every 2 weeks', detail: onWeekday, rule: `RRULE:FREQ=WEEKLY;BYDAY=${weekdayCode};INTERVAL=2` },
    { text: 'Every month', detail: `on the ${format(day, 'do')}`, rule: `RRULE:FREQ=MONTHLY;BYMONTHDAY=${monthDay}` },
    {
      text: 'Every month',
      detail: `on the ${ordinals[week - 1]} ${weekday}`,
      rule: `RRULE:FREQ=MONTHLY;BYWEEKDAY=${week}${weekdayCode}`,
    },
    {
      text: 'Every year',
      detail: `on ${format(day, 'MMM d')}`,
      rule: `RRULE:FREQ=YEARLY;BYMONTH=${day.getMonth() + 1};BYMONTHDAY=${monthDay}`,
    },
  ]
}
