import type { EditorState } from '@tiptap/pm/state'
import { addMonths } from 'date-fns'
import { toDayKey } from '@/shared/dates'
import type { DateParser } from './createDateAsker'

/** The nearest one above the caret. */
export function headingAbove({ doc, selection }: EditorState): string {
  const above = doc.content.content.slice(0, selection.$from.index(0))
  return above.findLast(({ type }) => type.name === 'heading')?.textContent.trim() ?? ''
}

/** "Next week" and "Sat/Sun", of which the parser answers the first day, and what takes place at an hour. */
const otherTimes = /week|\bat \d|(?:mon|tue|wed|thu|fri|sat|sun).+(?:mon|tue|wed|thu|fri|sat|sun)/i

/** The coming day with which a heading begins. */
export async function dayOfHeading(heading: string, parse: DateParser): Promise<string | undefined> {
  if (otherTimes.test(heading)) return undefined
  // "Monday 18" is no hour.
  const words = heading.replace(/ \d\d?$/, '$&th').replace(/ ?[()]/g, ', ')
  // "Sat" alone is a day, and "Sat prep" and "Mon projet" are none.
  const text = /^\w+ \w/.test(words) ? words : `on ${words}`
  // Behind a capital letter "Monday Meeting" would be a name.
  const { date = '', parsed_text = '', parsed_at: [index] = [], recurrence } = (await parse(text.toLowerCase())) ?? {}
  if (index !== 0 || parsed_text.length < 4 || recurrence || date <= toDayKey(new Date())) return undefined
  // "Nov 3" above old notes is not that of next year.
  const isNear = date < toDayKey(addMonths(new Date(), 6)) || heading.includes(date.slice(0, 4))
  return isNear ? date : undefined
}
