import { differenceInHours, differenceInMinutes } from 'date-fns'

/** "in 45 minutes" or "in 1 hour" */
export function upcomingDelta(start: Date, now: Date): string {
  const hours = differenceInHours(start, now)
  const [count, unit] = hours < 1 ? [differenceInMinutes(start, now), 'minute'] : [hours, 'hour']
  return `in ${count} ${unit}${count === 1 ? '' : 's'}`
}
