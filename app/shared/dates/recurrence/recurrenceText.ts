import { RRule, Weekday, type Options } from 'rrule'
import { localDayNumber, utcDate } from './dayNumbers'
import { numbers, parseRule } from './readRule'

const language = {
  dayNames: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
  monthNames: ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'],
  tokens: {},
}

/** A rule in words, such as "every week on Mon". A text that is no rule has none. */
export function recurrenceText(rule: string): string {
  const options = parseRule(rule)
  try {
    return options ? writeRule(options, /UNTIL=\d{8}T/i.test(rule)) : ''
  } catch {
    return ''
  }
}

/** The library leaves out positions, tells the last day as it is in UTC, and of a month's last day only "last". */
function writeRule({ until, ...options }: Partial<Options>, endsAtTime: boolean): string {
  if (until) Object.assign(options, { until: endsAtTime ? utcDate(localDayNumber(until)) : until })
  const positions = numbers(options.bysetpos)
  const [position = 0] = positions.length === 1 ? positions : []
  const weekdays = [options.byweekday ?? []].flat().filter(weekday => weekday instanceof Weekday)
  if (position && weekdays.length === 1)
    options.byweekday = weekdays.map(({ weekday }) => new Weekday(weekday, position))

  const place = { 1: '1st', '-1': 'last' }[position]
  return new RRule(options)
    .toText(String, language)
    .replace(/ on the last(?=$| until | for )/, '$& day')
    .replace(' on weekdays', place ? ` on the ${place} weekday` : '$&')
}
