import { set } from 'date-fns'

const LAST_QUARTER = 24 * 60 - 15

/** The quarter of an hour that is nearest to the time of `now`, on the given day and never past its end. */
export function nearestQuarter(day: Date, now: Date): Date {
  const minutes = Math.min(Math.round((now.getHours() * 60 + now.getMinutes()) / 15) * 15, LAST_QUARTER)
  return set(day, { hours: Math.floor(minutes / 60), minutes: minutes % 60, seconds: 0, milliseconds: 0 })
}
