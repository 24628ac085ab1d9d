import type { EditorState } from '@tiptap/pm/state'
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
  // "Sat" alone can be anything.
  const { date, text, recurrence } = (await parse(`on ${heading.replace(/:$/, '')}`)) ?? {}
  return date && !text && !recurrence && date > toDayKey(new Date()) ? date : undefined
}
