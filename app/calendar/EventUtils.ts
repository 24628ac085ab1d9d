import { differenceInCalendarDays, differenceInMinutes, isSameDay, isThisYear, subDays } from 'date-fns'
import { upperFirst } from 'lodash-es'
import { openLinkedPage } from '@/editor/links/openLinkedPage'
import type { AppServices } from '@/services'
import { ColorId, colorTable } from '@/shared/constants'
import {
  extractDate,
  formatDay,
  formatInstanceDate,
  formatTimeLabel,
  formatTimeSpan,
  isAllDay,
  recurrenceText,
  toDayKey,
  type Dated,
} from '@/shared/dates'
import { idFromText } from '@/shared/idFromText'
import { withoutPlace } from '@/shared/integrations'
import type { CalendarEvent, Document, TabData } from '@/shared/records'
import { useAppSettingsStore, useDocumentStore, useEventStore } from '@/store'
import { MEETING_LABEL, meetingNotesTemplate, NOTES_HEADING } from '@/utilities'

declare module '@/utilities/Utils' {
  interface Utils {
    event: EventUtils
  }
}

/** The texts of an event's time, and the page of its notes. */
export class EventUtils {
  constructor(private readonly services: AppServices) {}

  computeColorHex(colorId: ColorId): string {
    const colors = colorTable[colorId] ?? colorTable[ColorId.TURQUOISE]
    return colors[useAppSettingsStore().theme].COLOR
  }

  /** "9-10:30AM" or "All Day"; what goes on over several days always names them. */
  getEventFormattedTime({ start, end }: Dated, showDate: boolean): { text: string } {
    const first = extractDate(start)
    if (!first) return { text: '' }
    const options = { ...useAppSettingsStore().dateTimeOptions, showMeridiem: true }
    const day = (date: Date) =>
      formatDay(date, { ...options, showWeekday: showDate, showYear: showDate && !isThisYear(date) })

    if (isAllDay(start)) {
      const last = end?.date ? subDays(end.date, 1) : first
      // Days are compared and not hours: where clocks change at midnight, a day begins at one.
      if (differenceInCalendarDays(last, first) > 0) return { text: `${day(first)} - ${day(last)}` }
      return { text: showDate ? day(first) : 'All Day' }
    }
    const last = extractDate(end) ?? first
    if (!isSameDay(first, Math.max(first.getTime(), last.getTime() - 1))) {
      return { text: [first, last].map(date => `${day(date)} ${formatTimeLabel(date, options)}`).join(' - ') }
    }
    const span = formatTimeSpan(first, last, options)
    return { text: showDate ? `${day(first)}, ${span}` : span }
  }

  /** "1h 30m" or "3 days"; nothing for one whole day or a single moment. */
  getEventDuration({ start, end }: Dated): string {
    const [first, last] = [extractDate(start), extractDate(end)]
    if (!first || !last || last <= first) return ''
    if (isAllDay(start)) {
      const days = differenceInCalendarDays(last, first)
      return days > 1 ? `${days} days` : ''
    }
    const minutes = differenceInMinutes(last, first)
    const parts = { d: Math.floor(minutes / 1440), h: Math.floor(minutes / 60) % 24, m: minutes % 60 }
    return Object.entries(parts)
      .flatMap(([unit, count]) => (count ? `${count}${unit}` : []))
      .join(' ')
  }

  /** An occurrence tells the rule of its series. */
  getEventRruleText({
    recurrence,
    velnorRecurringId,
  }: Pick<CalendarEvent, 'recurrence' | 'velnorRecurringId'>): string {
    const lines = velnorRecurringId ? useEventStore().byId(velnorRecurringId)?.recurrence : recurrence
    return upperFirst(recurrenceText(lines?.find(line => /^rrule:/i.test(line)) ?? ''))
  }

  getMeetingNotes(event: CalendarEvent): Document | null {
    const documents = useDocumentStore()
    const isNotes = ({ id }: Document) => Boolean(documents.postprocessingMap(id).labels?.includes(MEETING_LABEL))
    const notesOf = (one: CalendarEvent) =>
      documents.byId(notesIdOf(one)) ??
      // Older notes were made for the event of one connection of the account.
      documents.byId(notesIdOf(one, String)) ??
      documents.getDocumentByEventId(lastingIdOf(one)).find(isNotes)
    const single = asSingle(event)
    const linked = single?.linkedDocumentId ? documents.byId(single.linkedDocumentId) : null
    return notesOf(asOccurrence(event)) ?? linked ?? (single && notesOf(single)) ?? null
  }

  async createMeetingNotes(event: CalendarEvent): Promise<void> {
    // The notes may exist and still be on their way into the window. Made again, the two would be mixed.
    if (!this.getMeetingNotes(event)) await useDocumentStore().whenRead()
    if (!this.getMeetingNotes(event)) {
      const content = meetingNotesTemplate({ ...event, id: lastingIdOf(event) }, useAppSettingsStore().dateTimeOptions)
      const title = event.summary || 'Meeting Notes'
      const { id } = await this.services.entities.page.create({ id: notesIdOf(event), title, content })
      const isOwnRecord = !event.integrationId && !event.velnorRecurringId
      if (isOwnRecord) await useEventStore().update({ id: event.id, linkedDocumentId: id })
    }
    // The caret goes to the heading of the notes. At the page's start, the first letter would change the label there.
    this.openMeetingNotes(event, { focus: NOTES_HEADING })
  }

  openMeetingNotes(event: CalendarEvent, data: TabData = {}): void {
    const page = this.getMeetingNotes(event)
    if (page) void openLinkedPage(this.services, page, { data })
  }
}

/**
 * The event that may have the notes of this one. They can have been made for a single event that repeats since then: it
 * is the first of its series now.
 */
function asSingle(event: CalendarEvent): CalendarEvent | null {
  if (!event.velnorRecurringId) return event
  const series = useEventStore().byId(event.velnorRecurringId)
  const isFirst = series && formatInstanceDate(series.start) === formatInstanceDate(event.originalStartTime)
  return isFirst ? series : null
}

/** The other way round: an event that no longer repeats may have got its notes while it did. */
function asOccurrence(event: CalendarEvent): CalendarEvent {
  return event.velnorRecurringId ? event : { ...event, velnorRecurringId: event.id, originalStartTime: event.start }
}

/** An id for one occurrence of a series that stays the same when the occurrence is changed. */
function lastingIdOf({ id, velnorRecurringId, originalStartTime }: CalendarEvent): string {
  return velnorRecurringId && originalStartTime ? `${velnorRecurringId}_${formatInstanceDate(originalStartTime)}` : id
}

/**
 * The id for the page of an event's notes. It follows from the event, since most occurrences are stored nowhere and
 * could not name a page.
 */
function notesIdOf(event: CalendarEvent, identify = withoutPlace): string {
  const { velnorRecurringId, originalStartTime } = event
  const day = extractDate(originalStartTime)
  // The day is enough, so that the notes are still found when the series moves to another hour.
  const lastingId = velnorRecurringId && day ? `${identify(velnorRecurringId)} ${toDayKey(day)}` : identify(event.id)
  return idFromText(`notes of ${lastingId}`)
}
