import type { Attendee } from '@/shared/records'

/** A name, an address, or both as mail programs write them: "Bob <bob@example.org>". */
export function readGuest(text: string): Attendee {
  const [, name = '', email = text] = /^([^<]*)<([^<>]*)>\s*$/.exec(text) ?? []
  const displayName = name.replaceAll('"', '').trim()
  return { email: email.trim(), ...(displayName && { displayName }) }
}
