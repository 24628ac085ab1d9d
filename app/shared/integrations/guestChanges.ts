import type { Attendee } from '../records'

/** What a person did to the guests of an event. Others answer and invite meanwhile, so a list is never sent whole. */
export interface GuestChanges {
  invited?: Attendee[]
  removed?: Attendee[]
  answered?: Attendee
}

export function guestChangesOf(before: Attendee[], after: Attendee[]): GuestChanges {
  return { invited: without(after, before), removed: without(before, after) }
}

/** The guests as others made them, with what the person did. */
export function joinGuests(
  guests: Attendee[] = [],
  { invited = [], removed = [], answered }: GuestChanges,
): Attendee[] {
  const stayed = without(guests, removed).map(guest =>
    answered && isSame(guest, answered) ? { ...guest, responseStatus: answered.responseStatus } : guest,
  )
  return [...stayed, ...without(invited, stayed)]
}

function without(guests: Attendee[], others: Attendee[]): Attendee[] {
  return guests.filter(guest => !others.some(other => isSame(guest, other)))
}

function isSame(a: Attendee, b: Attendee): boolean {
  return a.email.toLowerCase() === b.email.toLowerCase()
}
