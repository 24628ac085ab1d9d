import { isHttpAddress } from '@/shared/addresses'
import type { CalendarEvent } from '@/shared/records'

interface ConferenceData {
  conferenceSolution?: { name?: string }
  entryPoints?: { entryPointType?: string; uri?: string | null }[]
}

/** How to join an event by video. Invitations come from strangers, so only web addresses count as links. */
export function conferencingOf(event: CalendarEvent): { name: string; link: string | null } | null {
  const { conferenceSolution, entryPoints }: ConferenceData = event.conferenceData ?? {}
  const video = entryPoints?.find(({ entryPointType }) => entryPointType === 'video')?.uri
  const link = [video, event.hangoutLink].find(isHttpAddress) ?? null
  if (!link && !conferenceSolution) return null
  // Feeds do not name the service, so the link's own server is named.
  return { name: conferenceSolution?.name ?? (link ? new URL(link).host : 'No Link'), link }
}
