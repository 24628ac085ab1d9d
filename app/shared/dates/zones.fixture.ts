import { uniq } from 'lodash-es'
import { answerQuickadd } from '../quickAdd/answerQuickadd'
import type { CalendarEvent, Task } from '../records'
import * as dates from '.'

/**
 * Run by `zones.test.ts` under several time zones. Each line is written with the device's own clock, so every
 * device must print the same.
 */
const march = (day: number, hours = 0, minutes = 0) => new Date(2024, 2, day, hours, minutes)
const print = (date: Date | null | undefined) =>
  date ? `${dates.toDayKey(date)} ${date.toTimeString().slice(0, 5)}` : 'none'
const printTimes = ({ start, end }: dates.Dated) =>
  `${print(dates.extractDate(start))} to ${print(dates.extractDate(end))}`
const timed = (date: Date) => ({ date: null, dateTime: date, timeZone: null })
const allDay = (date: Date) => ({ date, dateTime: null, timeZone: null })

const task: Task = { id: 'task', text: '', completed: false, start: timed(march(4, 22, 30)), rrule: 'RRULE:FREQ=DAILY' }
const allDayTask: Task = { ...task, start: allDay(march(4)), end: allDay(march(5)) }
const event: CalendarEvent = {
  id: 'event',
  vaultId: 'vault',
  start: timed(march(4, 10)),
  end: timed(march(4, 11)),
  recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO'],
}
const trip: CalendarEvent = { ...event, start: allDay(march(4)), end: allDay(march(7)) }
const nightShift = { ...event, start: timed(march(4, 22)), end: timed(march(5, 6)), recurrence: ['RRULE:FREQ=DAILY'] }
const spring = { start: march(1), end: new Date(2024, 3, 14, 23, 59) }
const week = dates.getCalendarRange(march(13), 'week', 3)
const until = dates.formatInstanceDate(timed(march(18, 10)))
const excluded = dates.formatInstanceDate(timed(march(11, 10)))

/** Tasks that were written on the evening of a Monday in New York, and on the morning of a Wednesday in Auckland. */
const writtenElsewhere = [
  ['2024-03-12T01:00Z', 'BYDAY=MO'],
  ['2024-03-12T01:00Z', 'BYDAY=MO,WE,FR'],
  ['2024-03-12T20:00Z', 'BYDAY=WE'],
].map(([start = '', days]): Task => ({ ...task, start: timed(new Date(start)), rrule: `RRULE:FREQ=WEEKLY;${days}` }))
/** On the first of each month, on a morning in Auckland. */
const monthly = { ...task, start: timed(new Date('2023-12-31T20:00Z')), rrule: 'RRULE:FREQ=MONTHLY;BYMONTHDAY=1' }
const onWorkingDays = { ...task, start: timed(march(9, 1)), rrule: 'RRULE:FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR' }

const report = {
  dayKeys: ['2024-03-10', '2024-04-07', '2024-09-29', '2024-11-03'].map(key => print(dates.parseDayKey(key))),
  month: [
    print(dates.getCalendarRange(march(15), 'month', 1).start),
    print(dates.getCalendarRange(march(15), 'month', 1).end),
  ],
  storedDay: dates.serializeTaskDateObject(dates.deserializeTaskDateObject({ date: '2024-03-10' }))?.date,
  taskDay: [dates.formatStoredDate(allDay(march(10))), print(dates.parseStoredDate('date:1710064800000')?.date)],
  taskIds: dates
    .getRecurringTaskInstances(task, dates.getCalendarRange(march(10), 'day'))
    .map(found => `${found.id} ${printTimes(found)}`),
  idDay: print(dates.dateFromRecurringInstanceId('task__2024-04-07')),
  allDayTask: printTimes(dates.nextRecurringTaskInstance(allDayTask, march(10, 23, 59)) ?? {}),
  lastAllDayTask: printTimes(dates.previousRecurringTaskInstance(allDayTask, march(10)) ?? {}),
  writtenElsewhere: writtenElsewhere.map(written =>
    dates.extractDate(dates.nextRecurringTaskInstance(written, march(18))?.start)?.toISOString(),
  ),
  monthlyElsewhere: dates.extractDate(dates.nextRecurringTaskInstance(monthly, march(-20))?.start)?.toISOString(),
  workingDaysFromSaturday: print(dates.nextRecurringTaskInstance(onWorkingDays, march(9))?.start?.dateTime),
  mondays: dates.getRecurringEventInstances(event, spring).map(printTimes),
  nights: uniq(
    dates.getRecurringEventInstances(nightShift, spring).map(night =>
      printTimes(night)
        .match(/\d\d:\d\d/g)
        ?.join('-'),
    ),
  ),
  untilText: dates.recurrenceText(`RRULE:FREQ=DAILY;UNTIL=${dates.formatInstanceDate(timed(march(18, 23, 59)))}`),
  untilMoment: dates
    .getRecurringEventInstances(
      { ...event, recurrence: [`RRULE:FREQ=WEEKLY;UNTIL=${until}`, `EXDATE:${excluded}`] },
      spring,
    )
    .map(printTimes),
  tripFromDayBefore: dates.getRecurringEventInstances(trip, week).map(printTimes),
  googleId: print(dates.parseInstanceDate(dates.formatInstanceDate(timed(march(9, 22))))),
  otherClock: print(dates.convertBetweenTimeZones(march(10, 12), 'Asia/Tokyo', 'Europe/Paris')),
  dayInTokyo: [
    dates.startOfDayInTimeZone(new Date('2024-03-10T16:00:00Z'), 'Asia/Tokyo').toISOString(),
    dates.endOfDayInTimeZone(new Date('2024-03-10T16:00:00Z'), 'Asia/Tokyo').toISOString(),
  ],
  typed: ['2024-03-08', '2024-04-05'].map(day => {
    const question = { data: 'call in 3 days at 9am', ts: `${day}T10:00:00`, pm_bias: true, date_format: 'EU' }
    return answerQuickadd(question).start
  }),
  label: dates.formatDateLabel({ start: timed(march(10, 1)), end: timed(march(10, 13)) }, march(9, 23)),
}
console.log(JSON.stringify(report))
