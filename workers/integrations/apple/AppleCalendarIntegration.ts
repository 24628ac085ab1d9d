import { addDays, differenceInCalendarDays, startOfDay } from 'date-fns'
import { IntegrationType } from '@/shared/constants'
import { deserializeTaskDateObject, extractDate } from '@/shared/dates/dateObjects'
import { toDayKey } from '@/shared/dates/days'
import type { CalendarRange } from '@/shared/dates/ranges'
import { localTimeZone } from '@/shared/dates/timeZones'
import { APPLE_FULL_ACCESS, type AppleCalendar, type AppleEvent } from '@/shared/integrations'
import type { Integration, StoredDateObject, StoredEvent } from '@/shared/records'
import { changedItems } from '../changedItems'
import { Runner, SourceFailure } from '../Runner'

export const AppleCalendarDeviceOperation = {
  GET_CALENDARS: 'appleCalendarSync:calendars',
  GET_EVENTS: 'appleCalendarSync:events',
  ACCESS_STATUS: 'appleCalendarSync:getAccessStatus',
} as const

type AppleItem = StoredEvent & { type: string }

/** Days that are read before and after those that somebody has looked at. */
const MARGIN = 90
const HELPER_TIMEOUT = 120_000

/** Copies the events of the system's calendars into the vault's items. */
export class AppleCalendarIntegration extends Runner {
  override readonly name = IntegrationType.APPLE_CALENDAR
  /** The days that are read, counted from today. */
  private window = { from: -MARGIN, to: MARGIN }

  override shouldRun(source: Integration): boolean {
    return this.context.$config.os === 'mac' && super.shouldRun(source)
  }

  override wantsRange(_source: Integration, range: CalendarRange): boolean {
    const first = differenceInCalendarDays(range.start, new Date())
    const last = differenceInCalendarDays(range.end, new Date())
    const { from, to } = this.window
    if (first > from && last < to) return false
    this.window = { from: Math.min(from, first - MARGIN), to: Math.max(to, last + MARGIN) }
    return true
  }

  protected async run(source: Integration): Promise<Partial<Integration>> {
    const { context } = this
    const { ACCESS_STATUS, GET_CALENDARS, GET_EVENTS } = AppleCalendarDeviceOperation
    const access = await context.invoke('deviceService', ACCESS_STATUS, undefined, [], HELPER_TIMEOUT)
    if (access !== APPLE_FULL_ACCESS) return { data: { access } }

    const calendars = await context.invoke('deviceService', GET_CALENDARS, undefined, [], HELPER_TIMEOUT)
    // Every Mac has a calendar. The host answers with none when it could not read them.
    if (calendars.length === 0) throw new SourceFailure('The calendars could not be read.')
    const { window } = this
    const events = await context.invoke('deviceService', GET_EVENTS, window, [], HELPER_TIMEOUT)
    const found = events.map(event => toItem(source, event))

    const items = this.items<AppleItem>(source)
    const stored = await items.listOwn()
    const ids = new Set(found.map(({ id }) => id))
    const toDelete = stored.filter(item => !ids.has(item.id) && startsWithin(item, window))
    await items.store(changedItems(found, stored), toDelete)

    // Read again, since the person may have chosen other calendars meanwhile.
    const current = await this.records<Integration>('integrations', source).retrieve(source.id)
    return { data: { access, calendars: withChoices(calendars, current) } }
  }
}

function withChoices(calendars: AppleCalendar[], source: Integration | null): object[] {
  const known = (source?.data?.calendars ?? []) as { id: string }[]
  return calendars.map(({ id, name, color }) => ({
    selected: true,
    ...known.find(calendar => calendar.id === id),
    id,
    name,
    color,
    displayColor: color,
  }))
}

function startsWithin({ start }: AppleItem, { from, to }: { from: number; to: number }): boolean {
  const day = differenceInCalendarDays(extractDate(deserializeTaskDateObject(start)) ?? new Date(), new Date())
  return day >= from && day <= to
}

function toItem(source: Integration, event: AppleEvent): AppleItem {
  const { id, calendarId, occurrence, isAllDay } = event
  const dateOf = (moment: Date): StoredDateObject => ({
    date: isAllDay ? toDayKey(moment) : null,
    dateTime: isAllDay ? null : moment.toISOString(),
    timeZone: localTimeZone(),
  })
  const dayAfter = addDays(startOfDay(Math.max(event.start, event.end - 1)), 1)
  return {
    id: [source.type, calendarId, occurrence === null ? id : `${id}_${occurrence}`].join('/'),
    type: source.type,
    vaultId: source.vaultId,
    integrationType: source.type,
    integrationId: source.id,
    calendarId,
    remoteId: id,
    summary: event.title ?? '',
    description: event.notes ?? '',
    location: event.location,
    htmlLink: event.url,
    status: event.isCancelled ? 'cancelled' : 'confirmed',
    attendees: event.attendees,
    start: dateOf(new Date(event.start)),
    end: dateOf(isAllDay ? dayAfter : new Date(event.end)),
  }
}
