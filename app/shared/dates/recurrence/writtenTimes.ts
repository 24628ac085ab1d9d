import { isKnownZone, momentInZone } from '../timeZones'
import { DAY, dayNumber, dayNumberInZone, type DayNumber } from './dayNumbers'

/** A day of a series, and the moment where a time was written. */
export interface SeriesTime {
  day: DayNumber
  moment: Date | null
}

/** Of the lines with that name, perhaps parameters, ":" and times separated by commas. */
export function readListedTimes(
  lines: readonly string[],
  name: 'EXDATE' | 'RDATE',
  allDay: boolean,
  seriesZone: string | null,
): SeriesTime[] {
  return lines
    .filter(line => line.slice(0, name.length).toUpperCase() === name)
    .flatMap(line => {
      const colon = line.lastIndexOf(':')
      const writtenZone = /TZID="?([^;:"]+)/i.exec(line.slice(0, colon))?.[1]
      const texts = line.slice(colon + 1).split(',')
      return texts.flatMap(text => readWrittenTime(text, allDay, seriesZone, writtenZone) ?? [])
    })
}

/** "yyyyMMdd" or "yyyyMMddTHHmmss", which "Z" puts in UTC. For an all-day item the day is meant as it is written. */
export function readWrittenTime(
  text: string,
  allDay: boolean,
  seriesZone: string | null,
  writtenZone?: string,
): SeriesTime | null {
  const match = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d)(Z?))?/i.exec(text.trim())
  if (!match) return null

  const [year = 0, month = 0, date = 0, hours = 0, minutes = 0, seconds = 0] = match.slice(1, 7).map(Number)
  const day = dayNumber(year, month - 1, date)
  if (allDay || !match[4]) return { day, moment: null }

  // Some programs write names of zones that nobody else knows.
  const zone = match[7] ? 'UTC' : isKnownZone(writtenZone) ? writtenZone : seriesZone
  const moment = momentInZone(day * DAY + ((hours * 60 + minutes) * 60 + seconds) * 1000, zone)
  return { day: dayNumberInZone(moment, seriesZone), moment }
}
