import type { EditorState } from '@tiptap/pm/state'
import { addMonths } from 'date-fns'
import { toDayKey } from '@/shared/dates'
import type { DateParser } from './createDateAsker'

/** The nearest one above the caret. */
export function headingAbove({ doc, selection }: EditorState): string {
  const above = doc.content.content.slice(0, selection.$from.index(0))
  return above.findLast(({ type }) => type.name === 'heading')?.textContent.trim() ?? ''
}

/** Of "next week" and "Sat/Sun" the parser answers the first day. */
const severalDays = /week|(?:mon|tue|wed|thu|fri|sat|sun).+(?:mon|tue|wed|thu|fri|sat|sun)/i

/** The day of a heading that is nothing but one coming day. */
export async function dayOfHeading(heading: string, parse: DateParser): Promise<string | undefined> {
  if (severalDays.test(heading)) return undefined
  // "Sat" alone can be anything, and "Monday 18" an hour.
  const words = heading.replace(/:$/, '').replace(/(?<!\bat) \d\d?$/, '$&th')
  const { date = '', text, recurrence } = (await parse(`on ${words}`)) ?? {}
  if (text || recurrence || date <= toDayKey(new Date())) return undefined
  // "Nov 3" above old notes is not that of next year.
  const isNear = date < toDayKey(addMonths(new Date(), 6)) || heading.includes(date.slice(0, 4))
  return isNear ? date : undefined
}
