import { parameterOf, writtenValueOf, type FeedProperty } from './FeedComponent'

/** A date or a time as a feed writes it. */
export interface WrittenTime {
  /** Its fields, read as if they were in UTC. */
  clock: number
  isDate: boolean
  /** The feed's name of the zone; none for a time that is the same on every clock. */
  zone: string | undefined
}

/** The dates or times of a line. Of a period only the start is read. */
export function readTimes(property: FeedProperty | undefined): WrittenTime[] {
  if (!property) return []
  const written = /:((?:\d{4}-?\d\d-?\d\d)(?:T\d\d:\d\d:\d\dZ?)?)\s*$/.exec(property.line)?.[1]
  return (written?.replace(/[-:]/g, '') ?? writtenValueOf(property))
    .split(',')
    .flatMap(text => readTime(text, parameterOf(property, 'tzid')) ?? [])
}

export function readTime(text: string, zone?: string): WrittenTime | null {
  const match = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d)?(Z)?)?/i.exec(text.trim())
  if (!match) return null
  const [, year, month, day, hours = '00', minutes = '00', seconds = '00', utc] = match
  const clock = Date.parse(`${year}-${month}-${day}T${hours}:${minutes}:${seconds}Z`)
  return Number.isNaN(clock) ? null : { clock, isDate: match[4] === undefined, zone: utc ? 'UTC' : zone }
}

/** "2024-01-15", "2024-01-15T10:00:00", or with "Z" in UTC. */
export function timeText({ clock, isDate, zone }: WrittenTime): string {
  const text = new Date(clock).toISOString()
  return isDate ? text.slice(0, 10) : text.slice(0, 19) + (zone === 'UTC' ? 'Z' : '')
}
