import { addDays, endOfDay, startOfDay } from 'date-fns'
import { isEqual, pick } from 'lodash-es'
import type { CloudResponse } from '@/shared/bus/requests/cloud'
import { isAccepted, isInDoubt } from '@/shared/cloud/CloudHttp'
import { IntegrationType } from '@/shared/constants'
import { deserializeTaskDateObject, getRecurringEventInstances, isInRange, type CalendarRange } from '@/shared/dates'
import {
  IntegrationAuthStatus,
  IntegrationStatus,
  type GoogleCalendarEntry,
  type GoogleEvent,
  type GoogleEventsQuery,
  type GoogleOutcome,
  type InGoogleCalendar,
} from '@/shared/integrations'
import type { CalendarEvent, Integration, StoredEvent } from '@/shared/records'
import { createTurns } from '@/shared/timing'
import { changedItems } from '../changedItems'
import { Runner, SourceFailure, type RunnerOperations } from '../Runner'
import { lookupSyncToken, syncTokenCache, type SyncTokenEntry } from './syncTokenCache'
import { toStoredEvent } from './toStoredEvent'

const TABLE = 'googleCalendarEvents'
const CLOUD_TIMEOUT = 60_000
/** Days that are fetched before and after those that somebody has looked at. */
const MARGIN = 60
/** Google's answer for a token that it no longer knows, and for an event that is deleted already. */
const GONE = 410
const NOT_FOUND = 404
/** Milliseconds after which we look for a change to which Google gave no answer. */
const LATE = 20_000

/** A calendar was deleted, or is no longer shared with the account. */
class NoAccess extends SourceFailure {}

/** Keeps the events of the chosen calendars of a Google account, and takes the person's changes there. */
export class GoogleCalendarIntegration extends Runner {
  override readonly name = IntegrationType.GOOGLE_CALENDAR
  /** Stretches of time that a calendar has shown, and that are still to be fetched. By integration. */
  private readonly wanted = new Map<string, CalendarRange[]>()
  private readonly fetchInTurn = createTurns()

  override readonly operations: RunnerOperations = {
    'google integration watch emit': ({ vaultId, integrationId = '', calendarId = '' }) =>
      this.follow({ vaultId, integrationId, calendarId }),
    'google integration save event': async change => {
      const answer = await this.context.invoke(
        'cloudService',
        'google integration save event',
        change,
        [],
        CLOUD_TIMEOUT,
      )
      return this.followChange(outcomeOf(answer), change)
    },
    'google integration move event': async change => {
      const answer = await this.context.invoke(
        'cloudService',
        'google integration move event',
        change,
        [],
        CLOUD_TIMEOUT,
      )
      return this.followChange(outcomeOf(answer), change, { ...change, calendarId: change.destination })
    },
    'google integration delete event': async change => {
      const answer = await this.context.invoke(
        'cloudService',
        'google integration delete event',
        change,
        [],
        CLOUD_TIMEOUT,
      )
      return this.followChange(answer.status === GONE || outcomeOf(answer), change)
    },
  }

  override wantsRange(source: Integration, range: CalendarRange): boolean {
    const covers = ({ start, end }: CalendarRange) => start <= range.start && end >= range.end
    const wanted = this.wanted.get(source.id) ?? []
    const isFetched = (calendarId: string) => syncTokenCache.get(source.id)?.get(calendarId)?.intervals.some(covers)
    if (wanted.some(covers) || selectedCalendars(source).every(isFetched)) return false
    this.wanted.set(source.id, [...wanted, around(range)])
    return true
  }

  protected async run(account: Integration): Promise<Partial<Integration>> {
    const source = await this.followCalendars(account)
    const wanted = this.wanted.get(source.id) ?? []
    const ranges = [aroundToday(), ...wanted]
    this.wanted.delete(source.id)
    const fetches = selectedCalendars(source).flatMap(id => ranges.map(range => this.retrieveEvents(source, id, range)))
    const outcomes = await Promise.allSettled(fetches)
    const failures = outcomes.flatMap(outcome => (outcome.status === 'rejected' ? [outcome.reason as Error] : []))
    const failure = failures.find(error => !(error instanceof NoAccess))
    if (failure) {
      this.wanted.set(source.id, [...wanted, ...(this.wanted.get(source.id) ?? [])])
      throw failure
    }
    // When somebody connects the account again, only the backend gets the new token. So the record learns here that the
    // account works.
    return {
      authStatus: IntegrationAuthStatus.AUTHORIZED,
      ...(source.data?.state === 'loading' && { data: { state: null } }),
      // The time of the run is noted in spite of this, since the other calendars are up to date.
      ...(failures[0] && { status: IntegrationStatus.ERROR, failure: failures[0].message }),
    }
  }

  /** Reads the list of calendars again. Answers the record with them. */
  private async followCalendars(source: Integration): Promise<Integration> {
    const account = { vaultId: source.vaultId, integrationId: source.id }
    const answer = await this.context.invoke(
      'cloudService',
      'google integration get calendars',
      account,
      [],
      CLOUD_TIMEOUT,
    )
    // The person may have chosen others meanwhile.
    const stored = (await this.records<Integration>('integrations', source).retrieve(source.id)) ?? source
    const calendars = isAccepted(answer) && answer.data ? joinCalendars(calendarsOf(stored), answer.data) : null
    if (!calendars || isEqual(calendars, calendarsOf(stored))) return stored
    await this.saveFields(stored, { data: { calendars } })
    return { ...stored, data: { ...stored.data, calendars } }
  }

  /**
   * Fetches a range, or without one whatever has changed. Fetches follow one another, so that an older answer is never
   * stored last.
   */
  retrieveEvents(source: Integration, calendarId: string, range: CalendarRange | null): Promise<void> {
    return this.fetchInTurn(() =>
      this.fetchAndStore(source, calendarId, range).catch((error: unknown) => {
        syncTokenCache.get(source.id)?.delete(calendarId)
        throw error
      }),
    )
  }

  private async fetchAndStore(source: Integration, calendarId: string, asked: CalendarRange | null): Promise<void> {
    const calendar = { vaultId: source.vaultId, integrationId: source.id, calendarId }
    const entries = syncTokenCache.get(source.id) ?? new Map<string, SyncTokenEntry>()
    syncTokenCache.set(source.id, entries)
    const syncToken = lookupSyncToken(source.id, calendarId, asked)
    const range = syncToken ? null : (asked ?? aroundToday())

    const answer = await this.fetchPages(source, { ...calendar, range, syncToken })
    if (!answer) {
      entries.delete(calendarId)
      return this.fetchAndStore(source, calendarId, asked)
    }
    await this.store(source, calendar, answer.items, range)

    const entry = entries.get(calendarId)
    // The token that comes with a further range knows nothing of changes in the former ones, so theirs is kept.
    if (entry && (syncToken || !entry.syncToken)) entry.syncToken = answer.syncToken
    if (entry || !range) return
    entries.set(calendarId, { syncToken: answer.syncToken, intervals: [range] })
    this.context.emit('cloudService', 'google integration create watch', calendar)
  }

  /** Null when the token is too old. */
  private async fetchPages(source: Integration, query: GoogleEventsQuery) {
    const items: GoogleEvent[] = []
    for (let pageToken: string | undefined; ;) {
      const asked: GoogleEventsQuery = { ...query, pageToken }
      const answer = await this.context.invoke(
        'cloudService',
        'google integration get events',
        asked,
        [],
        CLOUD_TIMEOUT,
      )
      if (answer.status === GONE && query.syncToken) return null
      if (!isAccepted(answer) || !answer.data) throw await this.failureOf(source, answer, query)
      items.push(...(answer.data.items ?? []))
      pageToken = answer.data.nextPageToken
      if (!pageToken) return { items, syncToken: answer.data.nextSyncToken ?? null }
    }
  }

  private async failureOf(
    source: Integration,
    { status }: CloudResponse,
    { calendarId }: InGoogleCalendar,
  ): Promise<SourceFailure> {
    if (status === NOT_FOUND) {
      const calendar = calendarsOf(source).find(({ id }) => id === calendarId)
      return new NoAccess(`Google gives no access to ${calendar?.summary ?? calendarId}.`)
    }
    if (status !== 403) return new SourceFailure('Google Calendar could not be reached.')
    await this.saveFields(source, { authStatus: IntegrationAuthStatus.UNAUTHORIZED })
    return new SourceFailure('Google has refused access. Connect the account again.')
  }

  /** Stores events. When a whole range was listed, stored ones that are missing in it were deleted, and are removed. */
  private async store(
    source: Integration,
    calendar: InGoogleCalendar,
    items: GoogleEvent[],
    range: CalendarRange | null,
  ) {
    if (items.length === 0 && !range) return
    const events = this.items<StoredEvent>(source, TABLE)
    const stored = (await events.listOwn()).filter(({ calendarId }) => calendarId === calendar.calendarId)
    const found = items.map(item => toStoredEvent(calendar, item))
    // A cancelled occurrence is kept, since it takes its day out of the series.
    const isDeleted = ({ status, velnorRecurringId }: StoredEvent) => status === 'cancelled' && !velnorRecurringId
    const listed = new Set(found.map(({ id }) => id))
    const missing = stored.filter(event => range && !listed.has(event.id) && isDueIn(event, range))
    const gone = new Set([...found.filter(isDeleted), ...missing].map(({ id }) => id))
    const isGone = ({ id, velnorRecurringId }: StoredEvent) => gone.has(id) || gone.has(velnorRecurringId ?? '')
    const kept = found.filter(event => !isGone(event))
    await events.store(changedItems(kept, stored), stored.filter(isGone))
  }

  private async follow({ vaultId, integrationId, calendarId }: InGoogleCalendar): Promise<void> {
    const source = await this.records<Integration>('integrations', { vaultId }).retrieve(integrationId)
    if (source && selectedCalendars(source).includes(calendarId)) await this.retrieveEvents(source, calendarId, null)
  }

  /** Reads the calendars again after a change was sent, since Google may have changed more than it was asked to. */
  private async followChange(isDone: GoogleOutcome, ...calendars: InGoogleCalendar[]): Promise<GoogleOutcome> {
    if (isDone === 'unknown') setTimeout(() => void this.followChange(true, ...calendars), LATE)
    for (const calendar of isDone === true ? calendars : []) {
      await this.follow(calendar).catch((error: unknown) => console.warn('A changed event was not read again', error))
    }
    return isDone
  }
}

function outcomeOf(answer: CloudResponse): GoogleOutcome {
  return isInDoubt(answer) ? 'unknown' : isAccepted(answer)
}

function calendarsOf({ data }: Integration): GoogleCalendarEntry[] {
  return (data?.calendars ?? []) as GoogleCalendarEntry[]
}

/** New calendars come as Google has them. Of the known ones the choice and the colours are the person's own. */
function joinCalendars(known: GoogleCalendarEntry[], listed: GoogleCalendarEntry[]): GoogleCalendarEntry[] {
  const present = new Map(listed.map(calendar => [calendar.id, calendar]))
  const followed = known.flatMap(calendar => {
    const now = present.get(calendar.id)
    if (present.delete(calendar.id)) return { ...calendar, ...pick(now, 'summary', 'accessRole', 'defaultReminders') }
    // The person is told that it is gone for as long as they have chosen it.
    return calendar.selected ? calendar : []
  })
  return [...followed, ...present.values()]
}

function selectedCalendars(source: Integration): string[] {
  return calendarsOf(source)
    .filter(({ selected }) => selected)
    .map(({ id }) => id)
}

function around({ start, end }: CalendarRange): CalendarRange {
  return { start: startOfDay(addDays(start, -MARGIN)), end: endOfDay(addDays(end, MARGIN)) }
}

function aroundToday(): CalendarRange {
  return around({ start: new Date(), end: new Date() })
}

function isDueIn(stored: StoredEvent, range: CalendarRange): boolean {
  const [start, end] = [stored.start, stored.end].map(deserializeTaskDateObject)
  const event = { ...stored, start, end } as CalendarEvent
  return (event.recurrence ? getRecurringEventInstances(event, range) : [event]).some(found => isInRange(found, range))
}
