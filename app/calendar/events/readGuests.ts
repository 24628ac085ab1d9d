import type { Attendee } from '@/shared/records'

/** Guests with commas between them. Within quotes, a comma is part of the name: "Miller, Bob" <bob@example.org>. */
export function readGuests(text: string): Attendee[] {
  return (text.match(/("[^"]*"|[^,;])+/g) ?? []).map(readGuest).filter(({ email }) => email)
}

/** A name, an address, or both as mail programs write them: "Bob <bob@example.org>". */
function readGuest(text: string): Attendee {
  const [, name = '', email = text] = /^([^<]*)<([^<>]*)>\s*$/.exec(text) ?? []
  const displayName = name.replaceAll('"', '').trim()
  return { email: email.trim(), ...(displayName && { displayName }) }
}
