import { expect, test } from 'vitest'
import { ruleOnDay, spanWithoutTimes } from './taskDates'

const timed = (dateTime: Date) => ({ date: null, dateTime, timeZone: null })

test('a birthday that moves says its new day, and other rules keep theirs', () => {
  const rules = ['RRULE:FREQ=YEARLY;BYMONTH=4;BYMONTHDAY=2;INTERVAL=2', 'RRULE:FREQ=WEEKLY;BYDAY=FR']
  expect(rules.map(rule => ruleOnDay(rule, new Date(2024, 4, 7)))).toEqual([
    'RRULE:FREQ=YEARLY;BYMONTH=5;BYMONTHDAY=7;INTERVAL=2',
    'RRULE:FREQ=WEEKLY;BYDAY=FR',
  ])
})

test('an evening until midnight becomes one day without its hours, not two', () => {
  const evening = { start: timed(new Date(2024, 4, 7, 22)), end: timed(new Date(2024, 4, 8)) }
  expect(spanWithoutTimes(evening)).toMatchObject({ start: { date: new Date(2024, 4, 7) }, end: null })
})
