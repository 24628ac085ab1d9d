import { format } from 'date-fns'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { extractDate, isAllDay } from '@/shared/dates'
import { normalizeQuickAddResult } from '@/shared/quickAdd'
import { answerQuickadd } from '@/shared/quickAdd/answerQuickadd'
import { joinTypedDate, type TaskDates } from './joinTypedDate'

/** A Wednesday. */
const ts = '2025-03-12T10:00:00'
beforeAll(() => void vi.useFakeTimers({ now: new Date(ts), toFake: ['Date'] }))
afterAll(() => void vi.useRealTimers())

function read(data: string): TaskDates & { namesDay: boolean } {
  const reply = normalizeQuickAddResult(answerQuickadd({ data, ts, pm_bias: true, date_format: 'US' }))
  return { start: reply.start, end: reply.end, rrule: reply.recurrence ?? null, namesDay: !reply.leaves_day_open }
}

function show({ start, end, rrule }: TaskDates): string {
  const [from, to] = [start, end].map(extractDate)
  const hours = isAllDay(start) ? '' : ` ${format(from!, 'H:mm')}${+from! === +to! ? '' : format(to!, '-H:mm')}`
  return `${format(from!, 'EEE d MMM')}${hours} ${rrule?.replace('RRULE:FREQ=', '') ?? ''}`.trim()
}

test.each([
  ['friday', 'at 5', 'Fri 14 Mar 17:00'],
  ['friday', 'from 5 to 6', 'Fri 14 Mar 17:00-18:00'],
  ['every friday', 'at 7pm', 'Fri 14 Mar 19:00 WEEKLY;BYDAY=FR'],
  ['friday at 5', 'monday', 'Mon 17 Mar 17:00'],
  ['friday at 5', 'tomorrow at 9', 'Thu 13 Mar 9:00'],
  ['every friday at 5', 'monday', 'Mon 17 Mar 17:00 WEEKLY;BYDAY=MO'],
  ['friday at 5', 'every monday', 'Mon 17 Mar 17:00 WEEKLY;BYDAY=MO'],
  ['friday at 5', 'every week', 'Fri 14 Mar 17:00 WEEKLY;BYDAY=FR'],
  ['april 1', 'every month', 'Tue 1 Apr MONTHLY;BYMONTHDAY=1'],
  ['friday', 'every day at 9', 'Fri 14 Mar 9:00 DAILY'],
  ['march 3, 2025', 'at 5', 'Wed 12 Mar 17:00'],
  ['march 3, 2025', 'friday', 'Fri 14 Mar'],
])('"%s" and later "%s" is %s', (first, later, joined) => {
  const { namesDay, ...typed } = read(later)
  expect(show(joinTypedDate({ id: 'task', text: '', completed: false, ...read(first) }, typed, namesDay))).toBe(joined)
})
