import { expect, test } from 'vitest'
import { spanWithoutTimes } from './taskDates'

const timed = (dateTime: Date) => ({ date: null, dateTime, timeZone: null })

test('an evening until midnight becomes one day without its hours, not two', () => {
  const evening = { start: timed(new Date(2024, 4, 7, 22)), end: timed(new Date(2024, 4, 8)) }
  expect(spanWithoutTimes(evening)).toMatchObject({ start: { date: new Date(2024, 4, 7) }, end: null })
})
