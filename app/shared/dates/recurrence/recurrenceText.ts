import { RRule } from 'rrule'
import { parseRule } from './readRule'

const language = {
  dayNames: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
  monthNames: ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'],
  tokens: {},
}

/** A rule in words, such as "every week on Mon". A text that is no rule has none. */
export function recurrenceText(rule: string): string {
  const options = parseRule(rule)
  try {
    return options ? new RRule(options).toText(String, language) : ''
  } catch {
    return ''
  }
}
