import { deserializeTaskDateObject } from '@/shared/dates'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import type { StoredDateObject } from '@/shared/records'
import type { LegacyRecord } from './LegacyRecord'

/** The record as a page has it today: a task, with a link to the page of its description. */
export function taskListItemHtml(record: LegacyRecord, pageId?: string): string {
  const { id, text, summary, labels, start, end, rrule, recurrence } = record
  const rule = recurrence?.find(line => /^rrule:/i.test(line))?.replace(/^rrule:/i, '')
  const attributes = Object.entries({
    'data-type': 'taskItemContent',
    id,
    completed: String(isCompleted(record)),
    start: taskDateAttribute(start),
    end: taskDateAttribute(end),
    rrule: rrule ?? rule,
  })
  const written = attributes.flatMap(([name, value]) => (value ? `${name}="${escapeAttribute(value)}"` : []))
  const content = [text ?? summary ?? '', ...(labels ?? []), ...(pageId ? [pageLinkHtml(pageId)] : [])]
  return `<li><div ${written.join(' ')}>${content.join(' ')}</div></li>`
}

/** An event that took place once is over and done. */
function isCompleted({ type, recurrence, rrule, completed }: LegacyRecord): boolean {
  return (type === 'event' && !recurrence && !rrule) || completed === true
}

/** A day without a time is meant as the user's own. */
function taskDateAttribute(stored: StoredDateObject | null | undefined): string | null {
  const dateObject = deserializeTaskDateObject(stored)
  if (dateObject?.date) return `date:${dateObject.date.getTime()}`
  return dateObject?.dateTime ? `datetime:${dateObject.dateTime.getTime()}` : null
}

function pageLinkHtml(pageId: string): string {
  return `<inline-document-link id="${escapeAttribute(pageId)}"></inline-document-link>`
}
