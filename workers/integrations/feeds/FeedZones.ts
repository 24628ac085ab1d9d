import { isKnownZone, momentInZone } from '@/shared/dates/timeZones'
import { describedZone, fixedZone, readOffset } from './describedZone'
import type { FeedComponent } from './FeedComponent'
import { feedZoneTable } from './feedZoneTable'
import type { WrittenTime } from './WrittenTime'

/** A feed with more is no honest one, and finding a zone takes a while. */
const MOST_ZONES = 500

/** Turns the times of one calendar into moments, whatever it calls its zones. */
export class FeedZones {
  private readonly found = new Map<string, string | null>()

  constructor(private readonly calendar: FeedComponent) {}

  /** Null when the time is meant by the device's own clock. */
  zoneOf({ zone: name }: WrittenTime): string | null {
    if (!name) return null
    if (!this.found.has(name) && this.found.size < MOST_ZONES) this.found.set(name, this.find(name))
    return this.found.get(name) ?? null
  }

  momentOf(time: WrittenTime): Date {
    return momentInZone(time.clock, this.zoneOf(time))
  }

  private find(written: string): string | null {
    const name = written.replaceAll('"', '').trim()
    const description = this.calendar.childrenOf('vtimezone').find(zone => zone.text('tzid') === written)
    const ofCalendar = this.calendar.text('x-wr-timezone')
    return (
      feedZoneTable.get(name) ??
      zoneByPlace(name) ??
      (description && describedZone(description)) ??
      zoneByLabel(name) ??
      [name, ofCalendar].find(isKnownZone) ??
      null
    )
  }
}

/**
 * Finds "Europe/Berlin", also at the end of a longer name. Short names such as "IST" are not looked up, since they mean
 * several zones.
 */
function zoneByPlace(name: string): string | undefined {
  const parts = name.split('/')
  if (parts.length === 1) return name === 'UTC' ? name : undefined
  return [parts.slice(-3).join('/'), parts.slice(-2).join('/')].find(isKnownZone)
}

/** Finds the zone of "(UTC-05:00) Eastern Time (US & Canada)" or "(GMT+01:00) Amsterdam, Berlin, Bern". */
function zoneByLabel(name: string): string | undefined {
  const [, written, label = ''] = /^\(?(?:UTC|GMT) ?([+-][\d:.]+(?![\d:.]))?\)? ?(.*)/.exec(name) ?? []
  const cities = label.split(/[,:] */).map(city => `/${city.replaceAll(' ', '_')}`)
  const ofCity = Intl.supportedValuesOf('timeZone').find(zone => cities.some(city => zone.endsWith(city)))
  const offset = readOffset(written ?? '')
  return feedZoneTable.get(label) ?? ofCity ?? (offset === null ? undefined : fixedZone(offset))
}
