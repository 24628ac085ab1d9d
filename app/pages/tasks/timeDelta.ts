import { differenceInCalendarDays } from 'date-fns'
import { extractDate, type Dated } from '@/shared/dates'

/** "3 days ago" */
export function timeDelta(item: Dated, now = new Date()): string {
  const start = extractDate(item.start)
  if (!start) return ''
  const days = differenceInCalendarDays(now, start)
  return days === 0 ? 'today' : `${days} ${days === 1 ? 'day' : 'days'} ago`
}
