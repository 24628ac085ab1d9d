import { IntegrationType } from '@/shared/constants'
import type { StoredEvent } from '@/shared/records'
import type { Fields } from '../../base/BaseIndexedDB'

/** The vault's own calendar. */
export const OWN_CALENDAR = 'velnor'
const uuid = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

export function isBuiltIn({ calendarId }: Partial<StoredEvent>): boolean {
  return calendarId === OWN_CALENDAR
}

export function isOfGoogle(event: Partial<StoredEvent>): boolean {
  return event.integrationType === IntegrationType.GOOGLE_CALENDAR && !isBuiltIn(event)
}

/**
 * Adapts a change of an event to the calendar to which the event belongs afterwards. The id of an event of Google names
 * its calendar, so an event that moves may get another id. Then the answer is the whole event, which is stored as a new
 * record.
 */
export function placeEvent(change: Fields<StoredEvent>, stored: StoredEvent | null): Fields<StoredEvent> {
  const event = { ...stored, ...change }
  const placed = isOfGoogle(event) ? placeWithGoogle(event, change) : placeInVault(event, change, stored)
  return placed.id === change.id ? placed : { ...event, ...placed }
}

function placeWithGoogle(event: Fields<StoredEvent>, change: Fields<StoredEvent>): Fields<StoredEvent> {
  const { integrationType, integrationId, calendarId, id } = event
  return {
    ...change,
    id: uuid.test(id) ? [integrationType, integrationId, calendarId, id].join('/') : id,
    ...(event.status === 'new' && { status: 'confirmed' }),
    ...(event.filepath && { filepath: null }),
  }
}

function placeInVault(
  event: Fields<StoredEvent>,
  change: Fields<StoredEvent>,
  stored: StoredEvent | null,
): Fields<StoredEvent> {
  if (isBuiltIn(event)) {
    const isNotItsOwn = event.integrationType || event.integrationId
    return {
      ...change,
      id: uuid.test(event.id) ? event.id : crypto.randomUUID(),
      ...(isNotItsOwn && { integrationType: null, integrationId: null }),
    }
  }
  return stored && isBuiltIn(stored) ? { ...change, filepath: null } : change
}
