import { pick } from 'lodash-es'
import type { AppServices } from '@/services'
import { IntegrationType } from '@/shared/constants'
import { serializeTaskDateObject } from '@/shared/dates'
import { toRemoteEventId, type GoogleEvent, type InGoogleCalendar } from '@/shared/integrations'
import type { CalendarEvent } from '@/shared/records'

type Bus = Pick<AppServices, 'serviceRegistry'>
type Change = Partial<CalendarEvent>

export function isOfGoogle(event: Change | null): boolean {
  return event?.integrationType === IntegrationType.GOOGLE_CALENDAR
}

/** Google has the last word on its events: the window sees a change when it comes back from there. */
export async function saveAtGoogle(
  { serviceRegistry }: Bus,
  known: CalendarEvent | null,
  change: Change,
): Promise<void> {
  const calendar = calendarOf(known ?? change)
  const id = known ? toRemoteEventId(known.id) : undefined
  const event: GoogleEvent = { id, ...pick(change, 'summary', 'description', 'location', 'attendees', 'recurrence') }
  for (const side of ['start', 'end'] as const) if (change[side]) event[side] = serializeTaskDateObject(change[side])
  confirm(await serviceRegistry.invoke('integrations', 'google integration save event', { ...calendar, event }))

  const destination = change.calendarId ?? calendar.calendarId
  if (!id || destination === calendar.calendarId) return
  const move = { ...calendar, eventId: id, destination }
  confirm(await serviceRegistry.invoke('integrations', 'google integration move event', move))
}

export async function deleteAtGoogle({ serviceRegistry }: Bus, event: CalendarEvent): Promise<void> {
  const deletion = { ...calendarOf(event), eventId: toRemoteEventId(event.id) }
  confirm(await serviceRegistry.invoke('integrations', 'google integration delete event', deletion))
}

function calendarOf({ vaultId = '', integrationId, calendarId = '' }: Change): InGoogleCalendar {
  return { vaultId, integrationId: integrationId ?? '', calendarId }
}

function confirm(isDone: unknown): void {
  if (isDone !== true) throw new Error('Google Calendar did not take the change')
}
