import { rememberEvent } from '@/entities/event/rememberedEvent'
import { formatLastingDateLabel, type DateTimeOptions } from '@/shared/dates'
import { escapeAttribute, escapeText } from '@/shared/pageHtml/escapeHtml'
import type { CalendarEvent, PageHtml } from '@/shared/records'

const spacer = '<p></p>'
export const MEETING_LABEL = '#meeting-notes'
/** The id of the heading under which one writes. */
export const NOTES_HEADING = 'notes'

/** The content of a new page for the notes of a meeting. Whoever sends an invitation chooses its texts. */
export function meetingNotesTemplate(event: CalendarEvent, options: DateTimeOptions): PageHtml {
  const attendees = (event.attendees ?? []).map(({ email }) => `<li><p>${escapeText(email)}</p></li>`)
  const { name, day } = rememberEvent(event)
  return [
    `<p>${MEETING_LABEL}</p>`,
    event.velnorRecurringId && `<p>${escapeText(formatLastingDateLabel(event, options))}</p>`,
    `<p><inline-event id="${escapeAttribute(event.id)}" name="${escapeAttribute(name)}" day="${day}"></inline-event></p>`,
    spacer,
    `<h2 data-id="${NOTES_HEADING}">Notes:</h2>${spacer}${spacer}`,
    `<h2>Action items:</h2><ul><li><p></p></li></ul>${spacer}`,
    attendees.length > 0 && `<hr><h2>Attendees:</h2><ul>${attendees.join('')}</ul>${spacer}`,
  ]
    .filter(Boolean)
    .join('')
}
