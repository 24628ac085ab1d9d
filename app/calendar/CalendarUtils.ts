import { endOfDay, format } from 'date-fns'
import type { AppServices } from '@/services'
import { ColorId, TabType } from '@/shared/constants'
import { formatTimeLabel, isAllDay, parseDayKey, toDayKey } from '@/shared/dates'
import type { CalendarEvent, CalendarItemTimes, EventCalendarItem } from '@/shared/records'
import { openEventModal } from '@/shell/openEventModal'
import { useAppSettingsStore, useDocumentStore, useIntegrationStore, useVaultSettingsStore } from '@/store'
import type { CalendarEntry } from '@/store/integration/useIntegrationStore'
import { ownEntryOf, type EventResponseStatus } from './events/attendance'
import { eventOfItem } from './events/eventOfItem'
import { sourceColorOf, type ColoredCalendar } from './sources/calendarSources'

declare module '@/utilities/Utils' {
  interface Utils {
    calendar: CalendarUtils
  }
}

type OfCalendar = Pick<CalendarEvent, 'calendarId' | 'integrationId'>

const LINE_HEIGHT = 16

/** How calendars draw and open what is in them. */
export class CalendarUtils {
  constructor(private readonly services: AppServices) {}

  /** Pixels of an hour in the grid of a day. On a phone the shortest item is high enough for a thumb. */
  get intervalHeight(): number {
    return this.services.config.platform === 'mobile' ? 126 : 60
  }

  isFuture(dayKey: string): boolean {
    return dayKey > toDayKey(new Date())
  }

  isPast(dayKey: string): boolean {
    return dayKey < toDayKey(new Date())
  }

  /** The two parts of a day's label: "Fri" and "1", which on the first of a month is "Mar 1". */
  monthLabel(dayKey: string): string {
    return format(parseDayKey(dayKey), 'EEE')
  }

  firstDayOfMonth(dayKey: string): string {
    return format(parseDayKey(dayKey), dayKey.endsWith('-01') ? 'MMM d' : 'd')
  }

  myDaysWithContent(): readonly string[] {
    return useDocumentStore().dailyDocsWithContent
  }

  intervalTimeFormatter(time: Date): string {
    return formatTimeLabel(time, { ...useAppSettingsStore().dateTimeOptions, showMeridiem: true, isSpaced: true })
  }

  /** The lines of text for which an item has room in the grid. */
  getLineClamp({ start, end, timed }: CalendarItemTimes): number {
    const height = timed ? ((end - start) / 3_600_000) * this.intervalHeight : 0
    return Math.max(1, Math.floor(height / LINE_HEIGHT) - 1)
  }

  /** An all-day item lasts until its last day is over. */
  endDate({ startObject, endTime }: CalendarItemTimes): Date {
    return isAllDay(startObject) ? endOfDay(endTime) : endTime
  }

  calendarOf(event: OfCalendar): CalendarEntry | null {
    const { defaultCalendar } = useVaultSettingsStore()
    if (!event.integrationId && event.calendarId === defaultCalendar.id) return { ...defaultCalendar }
    return useIntegrationStore().getCalendarByEvent(event)
  }

  /** The colour that the person has chosen for the calendar, or else the one that it has at its source. */
  getCalendarColor(calendar: ColoredCalendar | null): string {
    const { event } = this.services.utils
    if (calendar?.velnorColorId) return event.computeColorHex(calendar.velnorColorId)
    return sourceColorOf(calendar) ?? event.computeColorHex(ColorId.TURQUOISE)
  }

  getTaskColorOpacity(opacity: number): string {
    return mixed(this.getCalendarColor(useVaultSettingsStore().tasksInCalendarConfig), opacity)
  }

  getPageColorOpacity(opacity: number): string {
    return mixed(this.getCalendarColor(useVaultSettingsStore().pagesInCalendarConfig), opacity)
  }

  getEventColorOpacity(event: OfCalendar, opacity: number): string {
    return mixed(this.getCalendarColor(this.calendarOf(event)), opacity)
  }

  /** Like `getEventColorOpacity`, but nothing shines through. */
  getEventColorSolid(event: OfCalendar, opacity: number): string {
    return mixed(this.getCalendarColor(this.calendarOf(event)), opacity, 'var(--color-surface)')
  }

  getEventResponseStatus(event: Pick<CalendarEvent, 'attendees' | 'creator' | 'integrationId'>): EventResponseStatus {
    return ownEntryOf(event)?.responseStatus ?? 'accepted'
  }

  onEventClick(item: EventCalendarItem): void {
    openEventModal(eventOfItem(item), this.services.modalStack)
  }

  onPageClick({ id }: { id: string }, click: MouseEvent): void {
    const { tabs, utils } = this.services
    if (utils.isMobile) return void utils.navigation.openPageOnMobile(id)
    void tabs.openTabWithEvent(tabs.createNewTabObject(id, TabType.DOCUMENT), click)
  }
}

function mixed(color: string, share: number, ground = 'transparent'): string {
  return share === 1 ? color : `color-mix(in srgb, ${color} ${share * 100}%, ${ground})`
}
