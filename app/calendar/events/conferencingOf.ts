import { isHttpAddress } from '@/shared/addresses'
import type { CalendarEvent } from '@/shared/records'

interface ConferenceData {
  conferenceSolution?: { name?: string }
  entryPoints?: { entryPointType?: string; uri?: string | null }[]
}

/** Invitations come from strangers: only a link to the web is one. */
export function conferencingOf(event: CalendarEvent): { name: string; link: string | null } | null {
  const { conferenceSolution, entryPoints }: ConferenceData = event.conferenceData ?? {}
  const video = entryPoints?.find(({ entryPointType }) => entryPointType === 'video')?.uri
  const link = [video, event.hangoutLink].find(isHttpAddress) ?? null
  if (!link && !conferenceSolution) return null
  // Feeds name no solution.
  return { name: conferenceSolution?.name ?? (link ? new URL(link).host : 'No Link'), link }
}
