/*
 * Finds out whose calendar an event stands in, and which of its guest entries is that person's
 * own. The second answer builds on the first.
 */
import { IntegrationType } from '@/shared/constants'
import type { Attendee, CalendarEvent } from '@/shared/records'
import { useIntegrationStore } from '@/store'

export type EventResponseStatus = NonNullable<Attendee['responseStatus']>

type Invitation = Pick<CalendarEvent, 'attendees' | 'creator' | 'integrationId'>

/**
 * The address of a Google account goes before the guest list; the marked guest counts only when
 * there is none.
 */
export function calendarOwnerEmailOf({ integrationId, attendees }: Invitation): string | null {
  const source = integrationId ? useIntegrationStore().byId(integrationId) : null
  const ofAccount = source?.type === IntegrationType.GOOGLE_CALENDAR ? source.data?.googleAccountEmail : null
  if (typeof ofAccount === 'string') return ofAccount
  return attendees?.find(({ isCurrentUser }) => isCurrentUser)?.email ?? null
}

/** The person among those who are invited, told by the owner's address. A feed has none and marks the entry instead. */
export function ownEntryOf(event: Invitation): Partial<Attendee> | null {
  if (!event.attendees?.length) return event.creator ?? null
  const owner = calendarOwnerEmailOf(event)
  // With no known owner each address is compared with itself, so the mark alone decides.
  return (
    event.attendees.find(({ self, isCurrentUser, email }) => (self || isCurrentUser) && email === (owner ?? email)) ??
    null
  )
}
