import { pick } from 'lodash-es'
import type { AppServices } from '@/services'
import { IntegrationType } from '@/shared/constants'
import { serializeTaskDateObject } from '@/shared/dates'
import {
  toRemoteEventId,
  type GoogleOutcome,
  type GuestChanges,
  type IdentifiedGoogleEvent,
  type InGoogleCalendar,
} from '@/shared/integrations'
import type { CalendarEvent } from '@/shared/records'
import { useMiscStore } from '@/store'

type Bus = Pick<AppServices, 'serviceRegistry'>
type Change = Partial<CalendarEvent>

/** Google may have taken the change. */
export class GoogleSilence extends Error {}
/** Nothing was sent, and nothing will be. */
export class NoConnection extends Error {}

export function isOfGoogle(event: Change | null): boolean {
  return event?.integrationType === IntegrationType.GOOGLE_CALENDAR
}

/** Sends a change to Google. The window shows it when the event comes back from there. */
export async function saveAtGoogle(
  { serviceRegistry }: Bus,
  known: CalendarEvent | null,
  change: Change & { id: string },
  guests?: GuestChanges,
): Promise<void> {
  requireConnection()
  const calendar = calendarOf(known ?? change)
  // A new event gets its id here and not from Google, so a repeated save does not make a second one. Google takes no
  // dashes in ids.
  const id = known ? toRemoteEventId(known.id) : change.id.replaceAll('-', '')
  const event: IdentifiedGoogleEvent = {
    id,
    ...pick(change, 'summary', 'description', 'location', 'attendees', 'recurrence'),
  }
  for (const side of ['start', 'end'] as const) if (change[side]) event[side] = serializeTaskDateObject(change[side])
  const save = { ...calendar, event, guests, isNew: !known }
  await confirm(serviceRegistry.invoke('integrations', 'google integration save event', save))

  const destination = change.calendarId ?? calendar.calendarId
  if (!known || destination === calendar.calendarId) return
  const move = { ...calendar, eventId: id, destination }
  await confirm(serviceRegistry.invoke('integrations', 'google integration move event', move))
}

export async function deleteAtGoogle({ serviceRegistry }: Bus, event: CalendarEvent): Promise<void> {
  requireConnection()
  const deletion = { ...calendarOf(event), eventId: toRemoteEventId(event.id) }
  await confirm(serviceRegistry.invoke('integrations', 'google integration delete event', deletion))
}

function calendarOf({ vaultId = '', integrationId, calendarId = '' }: Change): InGoogleCalendar {
  return { vaultId, integrationId: integrationId ?? '', calendarId }
}

function requireConnection(): void {
  if (!useMiscStore().isOnline) throw new NoConnection('Google Calendar is out of reach')
}

async function confirm(answer: Promise<GoogleOutcome | null>): Promise<void> {
  const isDone = await answer.catch((): GoogleOutcome => 'unknown')
  if (isDone === 'unknown') throw new GoogleSilence('Google Calendar did not answer')
  if (isDone !== true) throw new Error('Google Calendar did not take the change')
}
