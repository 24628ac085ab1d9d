import type { Attendee } from '@/shared/records'
import { parameterOf, type FeedProperty } from './FeedComponent'

const answers = ['accepted', 'declined', 'tentative'] as const

/** A private feed is named after its owner's address, so the guest of that name is the person. */
export function parseAttendees(properties: FeedProperty[], calendarName: string, organizer: string | null): Attendee[] {
  return properties.map(property => {
    const name = parameterOf(property, 'cn')
    const email = addressOf(property) ?? name ?? ''
    const answer = parameterOf(property, 'partstat')?.toLowerCase()
    const cutype = parameterOf(property, 'cutype')?.toLowerCase()
    return {
      responseStatus: answers.find(known => known === answer) ?? 'needsAction',
      optional: parameterOf(property, 'role') !== 'REQ-PARTICIPANT',
      ...(cutype && { cutype }),
      email,
      ...(name && name !== email && { displayName: name }),
      organizer: email.toLowerCase() === organizer?.toLowerCase(),
      self: [email, name].includes(calendarName),
    }
  })
}

/** iCloud names people by a path of its own, and their address in a parameter. */
export function addressOf(property: FeedProperty): string | null {
  return /^mailto:(.+)/i.exec(String(property.values[0]))?.[1] ?? parameterOf(property, 'email') ?? null
}
