import { expect, test } from 'vitest'
import { ruleDaysLater, ruleOnOtherDay } from './ruleOnOtherDay'

const day = (text: string) => new Date(`${text}T09:00`)

test.each([
  // Thursday, 31 December 2026, is the last of its month, and its fifth Thursday.
  ['MONTHLY;BYMONTHDAY=31', '2026-12-31', '2027-01-02', 'MONTHLY;BYMONTHDAY=2'],
  ['MONTHLY;BYMONTHDAY=-1', '2026-12-31', '2027-01-31', 'MONTHLY;BYMONTHDAY=-1'],
  ['MONTHLY;BYMONTHDAY=1,15;COUNT=9', '2027-01-15', '2027-01-16', 'MONTHLY;BYMONTHDAY=1,16;COUNT=9'],
  ['MONTHLY;BYWEEKDAY=5TH', '2026-12-31', '2027-01-08', 'MONTHLY;BYWEEKDAY=2FR'],
  ['MONTHLY;BYDAY=-1TH', '2026-12-31', '2027-01-29', 'MONTHLY;BYDAY=-1FR'],
  ['WEEKLY;BYDAY=WE;INTERVAL=2', '2026-12-30', '2026-12-31', 'WEEKLY;BYDAY=TH;INTERVAL=2'],
  ['WEEKLY;BYDAY=MO,WE,FR', '2026-12-30', '2026-12-31', 'WEEKLY;BYDAY=MO,TH,FR'],
  ['WEEKLY;BYDAY=MO,WE,FR', '2026-12-30', '2027-01-01', 'WEEKLY;BYDAY=MO,WE,FR'],
  ['WEEKLY;BYDAY=MO,TU,WE,TH,FR', '2027-01-01', '2027-01-02', 'WEEKLY;BYDAY=MO,TU,WE,TH,FR,SA'],
  ['YEARLY;BYMONTH=4;BYMONTHDAY=2;INTERVAL=2', '2026-04-02', '2026-05-07', 'YEARLY;BYMONTH=5;BYMONTHDAY=7;INTERVAL=2'],
  ['DAILY', '2026-12-30', '2026-12-31', 'DAILY'],
])('%s that moves from %s to %s is %s', (rule, from, to, moved) => {
  expect(ruleOnOtherDay(`RRULE:FREQ=${rule}`, day(from), day(to))).toBe(`RRULE:FREQ=${moved}`)
})

test('all days of a week move together when another clock changes them', () => {
  const rule = 'RRULE:FREQ=WEEKLY;BYDAY=MO,TU,SU;COUNT=3'
  expect([ruleDaysLater(rule, 1), ruleDaysLater(rule, -1)]).toEqual([
    'RRULE:FREQ=WEEKLY;BYDAY=MO,TU,WE;COUNT=3',
    'RRULE:FREQ=WEEKLY;BYDAY=MO,SA,SU;COUNT=3',
  ])
})
