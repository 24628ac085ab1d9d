import { deserializeTaskDateObject, extractDate, toDayKey } from '@/shared/dates'
import type { CalendarEvent } from '@/shared/records'

/** An event as mentions show it. */
export type MentionedEvent = Pick<CalendarEvent, 'summary' | 'start' | 'end' | 'recurrence'> & { name?: string }

/** What a mention has of its event itself: "Standup" and "2024-01-05". */
export interface EventMemory {
  name: string
  day: string
}

/** A calendar forgets past events. Then the notes of a meeting still tell which one it was. */
export function rememberEvent({ name, summary, start, recurrence }: MentionedEvent): EventMemory {
  const first = recurrence?.length ? null : extractDate(start)
  return { name: name || summary || '', day: first ? toDayKey(first) : '' }
}

export function recallEvent({ name, day }: Partial<EventMemory>): MentionedEvent | null {
  return name || day ? { summary: name ?? '', start: deserializeTaskDateObject({ date: day ?? null }) } : null
}
