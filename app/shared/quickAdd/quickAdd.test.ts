import { addDays, format } from 'date-fns'
import { describe, expect, test, vi } from 'vitest'
import { answerQuickadd } from './answerQuickadd'
import { NlpService, normalizeQuickAddResult, parseQuickAddText, type QuickAddResult } from './index'

/** A Wednesday. */
const ts = '2025-03-12T10:00:00'
const now = new Date(ts)

function datesOf({ start, end }: QuickAddResult): string {
  const shown = [start, end].map(date =>
    date?.date ? format(date.date, 'MMM d') : date?.dateTime && format(date.dateTime, 'MMM d H:mm'),
  )
  return start ? shown.join(' / ') : ''
}

describe('the assistant’s parser', () => {
  test.each([
    ['call Ann tomorrow at 5', 'tomorrow at 5', 'Mar 13 17:00 / Mar 13 17:00', ''],
    ['call at 5', 'at 5', 'Mar 12 17:00 / Mar 12 17:00', ''],
    ['run at 9', 'at 9', 'Mar 12 21:00 / Mar 12 21:00', ''],
    ['lunch 11-1pm', '11-1pm', 'Mar 12 11:00 / Mar 12 13:00', ''],
    ['nap 12-2pm', '12-2pm', 'Mar 12 12:00 / Mar 12 14:00', ''],
    ['tea friday 3-5pm with Bo', 'friday 3-5pm', 'Mar 14 15:00 / Mar 14 17:00', ''],
    ['move Monday meeting by friday', 'by friday', 'Mar 14 / Mar 15', ''],
    ['trip April 3 to April 5', 'April 3 to April 5', 'Apr 3 / Apr 6', ''],
    ['pay rent every month', 'every month', 'Mar 12 / Mar 13', 'MONTHLY;BYMONTHDAY=12'],
    ['pay monthly on the 1st', 'monthly on the 1st', 'Apr 1 / Apr 2', 'MONTHLY;BYMONTHDAY=1'],
    ['gym every Monday and Thu at 5', 'every Monday and Thu at 5', 'Mar 13 17:00 / Mar 13 17:00', 'WEEKLY;BYDAY=MO,TH'],
    [
      'bins every 2 weeks starting friday',
      'every 2 weeks starting friday',
      'Mar 14 / Mar 15',
      'WEEKLY;BYDAY=FR;INTERVAL=2',
    ],
    ['pills at 9pm every day', 'at 9pm every day', 'Mar 12 21:00 / Mar 12 21:00', 'DAILY'],
    [
      'plan every second Friday at 4pm',
      'every second Friday at 4pm',
      'Mar 14 16:00 / Mar 14 16:00',
      'WEEKLY;BYDAY=FR;INTERVAL=2',
    ],
    ['rent last day of every month', 'last day of every month', 'Mar 31 / Apr 1', 'MONTHLY;BYMONTHDAY=-1'],
    ['board each 2nd Fri of the month', 'each 2nd Fri of the month', 'Mar 14 / Mar 15', 'MONTHLY;BYWEEKDAY=2FR'],
    ['board every first monday', 'every first monday', 'Apr 7 / Apr 8', 'MONTHLY;BYWEEKDAY=1MO'],
    ['yoga mondays at 9', 'mondays at 9', 'Mar 17 9:00 / Mar 17 9:00', 'WEEKLY;BYDAY=MO'],
    ['taxes every May 5', 'every May 5', 'May 5 / May 6', 'YEARLY;BYMONTH=5;BYMONTHDAY=5'],
    [
      'read every evening at 8 starting Monday',
      'every evening at 8 starting Monday',
      'Mar 17 20:00 / Mar 17 20:00',
      'DAILY',
    ],
    ['dentist the 4th at 3pm', 'the 4th at 3pm', 'Apr 4 15:00 / Apr 4 15:00', ''],
    ['gym every mon wed fri at 7', 'every mon wed fri', 'Mar 12 / Mar 13', 'WEEKLY;BYDAY=MO,WE,FR'],
    [
      'gym every monday, wednesday & friday',
      'every monday, wednesday & friday',
      'Mar 12 / Mar 13',
      'WEEKLY;BYDAY=MO,WE,FR',
    ],
    ['daily mon-fri 9:15', 'mon-fri 9:15', 'Mar 13 9:15 / Mar 13 9:15', 'WEEKLY;BYDAY=MO,TU,WE,TH,FR'],
    ['tax every year on Feb 29', 'every year on Feb 29', 'Feb 29 / Mar 1', 'YEARLY;BYMONTH=2;BYMONTHDAY=29'],
    [
      'tax every year on the 1st of May',
      'every year on the 1st of May',
      'May 1 / May 2',
      'YEARLY;BYMONTH=5;BYMONTHDAY=1',
    ],
    ['rent on the 1st of every month', 'on the 1st of every month', 'Apr 1 / Apr 2', 'MONTHLY;BYMONTHDAY=1'],
    ['report quarterly', 'quarterly', 'Mar 12 / Mar 13', 'MONTHLY;BYMONTHDAY=12;INTERVAL=3'],
    ['meet 2 jan 10-11', '2 jan 10-11', 'Jan 2 10:00 / Jan 2 11:00', ''],
    ['trip from 2 to 4 jan', 'from 2 to 4 jan', 'Jan 2 / Jan 5', ''],
    ['call tomorrow at half past 9', 'tomorrow at half past 9', 'Mar 13 9:30 / Mar 13 9:30', ''],
    ['call at 7 tomorrow evening', 'at 7 tomorrow evening', 'Mar 13 19:00 / Mar 13 19:00', ''],
    ['yoga tuesdays 7-8pm', 'tuesdays 7-8pm', 'Mar 18 19:00 / Mar 18 20:00', 'WEEKLY;BYDAY=TU'],
    ['call wed at 5', 'wed at 5', 'Mar 12 17:00 / Mar 12 17:00', ''],
    ['call day after tomorrow', 'day after tomorrow', 'Mar 14 / Mar 15', ''],
    ['call tomorrow Ann', 'tomorrow', 'Mar 13 / Mar 14', ''],
    ['tomorrow: call Ann', 'tomorrow:', 'Mar 13 / Mar 14', ''],
    ['buy wine tomorrow 5.50 euros', 'tomorrow', 'Mar 13 / Mar 14', ''],
    ['pay on 1/2', 'on 1/2', 'Jan 2 / Jan 3', ''],
    ['party friday 10pm to midnight', 'friday 10pm to midnight', 'Mar 14 22:00 / Mar 15 0:00', ''],
    ['work tomorrow from 9 to 5', 'tomorrow from 9 to 5', 'Mar 13 9:00 / Mar 13 17:00', ''],
  ])('%s', (data, phrase, dates, rule) => {
    const result = normalizeQuickAddResult(answerQuickadd({ data, ts, pm_bias: true, date_format: 'US' }))
    expect([result.parsed_text, datesOf(result), result.recurrence]).toEqual([
      phrase,
      dates,
      rule ? `RRULE:FREQ=${rule}` : null,
    ])
  })

  test.each([
    ['prepare slides for friday', 'prepare slides', '2025-03-14', ''],
    ['tomorrow call mum at 5', 'call mum', '2025-03-13 17:00', ''],
    ['at 5 call mum tomorrow', 'call mum', '2025-03-13 17:00', ''],
    ['Jan 5 dentist 3pm', 'dentist', '2026-01-05 15:00', ''],
    ['tonight dinner at 9', 'dinner', '2025-03-12 21:00', ''],
    ['this evening call Ann at 8', 'call Ann', '2025-03-12 20:00', ''],
    ['dinner tonight with Ann at 7', 'dinner with Ann', '2025-03-12 19:00', ''],
    ['meet Bob tomorrow for lunch at 12', 'meet Bob for lunch', '2025-03-13 12:00', ''],
    ['tomorrow morning gym at 6', 'gym', '2025-03-13 06:00', ''],
    ['tomorrow gym from 5 to 6', 'gym', '2025-03-13 17:00 / 2025-03-13 18:00', ''],
    ['friday submit form by 5pm', 'submit form', '2025-03-14 17:00', ''],
    ['Tuesday: vet with Milo at 10:30', 'vet with Milo', '2025-03-18 10:30', ''],
    ['24 dec dinner with mum at 19:00', 'dinner with mum', '2025-12-24 19:00', ''],
    ['flight on friday to Rome at 6:45', 'flight to Rome at 6:45', '2025-03-14', ''],
    ['in 3 days call Ann at 4', 'call Ann', '2025-03-15 16:00', ''],
    ['day after tomorrow breakfast with Jo at 8', 'breakfast with Jo', '2025-03-14 08:00', ''],
    ['tomorrow lunch with Ann at noon', 'lunch with Ann', '2025-03-13 12:00', ''],
    ['plumber tomorrow between 2 and 4pm', 'plumber', '2025-03-13 14:00 / 2025-03-13 16:00', ''],
    ['party tonight at midnight', 'party', '2025-03-13 00:00', ''],
    ['tomorrow party with Jo at midnight', 'party with Jo', '2025-03-14 00:00', ''],
    ['friday 10 eggs', '10 eggs', '2025-03-14', ''],
    ['take bins out every thursday night', 'take bins out', '2025-03-13', 'WEEKLY;BYDAY=TH'],
    ['every sunday evening call mum at 9', 'call mum', '2025-03-16 21:00', 'WEEKLY;BYDAY=SU'],
    ['every monday gym at 6', 'gym at 6', '2025-03-17', 'WEEKLY;BYDAY=MO'],
    ['at 9 take pills every day', 'take pills', '2025-03-13 09:00', 'DAILY'],
    ['every may 5 call Ann at 5', 'call Ann', '2025-05-05 17:00', 'YEARLY;BYMONTH=5;BYMONTHDAY=5'],
    ['every month pay rent on the 1st', 'pay rent', '2025-04-01', 'MONTHLY;BYMONTHDAY=1'],
    ['pay rent on the first of every month', 'pay rent', '2025-04-01', 'MONTHLY;BYMONTHDAY=1'],
    ['pay rent 1st every month', 'pay rent', '2025-04-01', 'MONTHLY;BYMONTHDAY=1'],
    ['pay rent monthly on the first', 'pay rent', '2025-04-01', 'MONTHLY;BYMONTHDAY=1'],
    ['pay rent every first of the month', 'pay rent', '2025-04-01', 'MONTHLY;BYMONTHDAY=1'],
    ['pay rent every month by the 5th', 'pay rent', '2025-04-05', 'MONTHLY;BYMONTHDAY=5'],
    ['pay rent at the end of every month', 'pay rent', '2025-03-31', 'MONTHLY;BYMONTHDAY=-1'],
    ['payday monthly on 25', 'payday', '2025-03-25', 'MONTHLY;BYMONTHDAY=25'],
    ['every quarter send taxes on the 10th', 'send taxes', '2025-04-10', 'MONTHLY;BYMONTHDAY=10;INTERVAL=3'],
    ['every year Ann birthday on May 5', 'Ann birthday', '2025-05-05', 'YEARLY;BYMONTH=5;BYMONTHDAY=5'],
    ['May 5 Ann birthday every year', 'Ann birthday', '2025-05-05', 'YEARLY;BYMONTH=5;BYMONTHDAY=5'],
    ['pay taxes by april 15 every year', 'pay taxes', '2025-04-15', 'YEARLY;BYMONTH=4;BYMONTHDAY=15'],
    ['every 2 weeks clean the car on saturday', 'clean the car', '2025-03-15', 'WEEKLY;BYDAY=SA;INTERVAL=2'],
    ['every week call mum on friday', 'call mum', '2025-03-14', 'WEEKLY;BYDAY=FR'],
    ['parents evening thursday at 6', 'parents evening', '2025-03-13 18:00', ''],
    ['movie night friday at 8', 'movie night', '2025-03-14 20:00', ''],
    ['morning run friday at 7', 'morning run', '2025-03-14 07:00', ''],
    ['pack lunch friday at 7', 'pack lunch at 7', '2025-03-14', ''],
    ['every friday movie night at 8', 'movie night', '2025-03-14 20:00', 'WEEKLY;BYDAY=FR'],
    ['dinner in the evening at 7', 'dinner', '2025-03-12 19:00', ''],
    ['pay Ann 20 on friday', 'pay Ann 20', '2025-03-14', ''],
    ['pay Ann 20 in 2 days', 'pay Ann 20', '2025-03-14', ''],
    ['standup friday 9', 'standup', '2025-03-14 09:00', ''],
    ['dentist tuesday 25th at 3pm', 'dentist', '2025-03-25 15:00', ''],
    ['party first monday in may', 'party', '2025-05-05', ''],
    ['last friday in march drinks at 6', 'drinks', '2025-03-28 18:00', ''],
    ['holiday from 14 jun to 21 jun', 'holiday', '2025-06-14 00:00 / 2025-06-21 23:59', ''],
    ['leave in an hour and a half', 'leave', '2025-03-12 11:30', ''],
    ['leave in two and a half hours', 'leave', '2025-03-12 12:30', ''],
    ['lunch friday noon', 'lunch', '2025-03-14 12:00', ''],
    ['at noon call Ann', 'call Ann', '2025-03-12 12:00', ''],
    ['buy 3 lemons, call Ann in 10 minutes', 'buy 3 lemons, call Ann', '2025-03-12 10:10', ''],
    ['call mum tonight at 9', 'call mum', '2025-03-12 21:00', ''],
    ['pick up Emma from school friday 3:30pm', 'pick up Emma from school', '2025-03-14 15:30', ''],
    ['submit tax return by april 15', 'submit tax return', '2025-04-15', ''],
    ['water the plants every other day', 'water the plants', '2025-03-12', 'DAILY;INTERVAL=2'],
    ['dentist monday march 17 at 9:15', 'dentist', '2025-03-17 09:15', ''],
    ['dinner with the Kims saturday at 7', 'dinner with the Kims', '2025-03-15 19:00', ''],
    ['take out the trash every tuesday night', 'take out the trash', '2025-03-18', 'WEEKLY;BYDAY=TU'],
    ['flight to Denver on 4/2 at 6:45 am', 'flight to Denver', '2025-04-02 06:45', ''],
    ['finish chapter 3 by sunday', 'finish chapter 3', '2025-03-16', ''],
    ['yoga every monday and wednesday at 6pm', 'yoga', '2025-03-12 18:00', 'WEEKLY;BYDAY=MO,WE'],
    ['call the bank in 20 minutes', 'call the bank', '2025-03-12 10:20', ''],
    ['renew passport in 3 months', 'renew passport', '2025-06-12', ''],
    ['standup every weekday at 9:30', 'standup', '2025-03-13 09:30', 'WEEKLY;BYDAY=MO,TU,WE,TH,FR'],
    ['interview tomorrow from 10 to 11:30', 'interview', '2025-03-13 10:00 / 2025-03-13 11:30', ''],
    ['pay 350 to the plumber tomorrow', 'pay 350 to the plumber', '2025-03-13', ''],
    ['book table for 4 on saturday at 8pm', 'book table for 4', '2025-03-15 20:00', ''],
    ['book table for 6 tomorrow', 'book table for 6', '2025-03-13', ''],
    ['run 5k on sunday morning', 'run 5k', '2025-03-16', ''],
    ["new year's party dec 31 at 10pm", "new year's party", '2025-12-31 22:00', ''],
    ["Anna's birthday every june 3", "Anna's birthday", '2025-06-03', 'YEARLY;BYMONTH=6;BYMONTHDAY=3'],
    ['change the air filter every 3 months', 'change the air filter', '2025-03-12', 'MONTHLY;BYMONTHDAY=12;INTERVAL=3'],
    ['read 20 pages every day', 'read 20 pages', '2025-03-12', 'DAILY'],
    ['return library books the day after tomorrow', 'return library books', '2025-03-14', ''],
    ['clean garage this weekend', 'clean garage', '2025-03-15', ''],
    ['drinks with Sam thursday night at 10', 'drinks with Sam', '2025-03-13 22:00', ''],
    ['morning run tomorrow at 6', 'morning run', '2025-03-13 06:00', ''],
    ['concert friday 21 march at 8pm', 'concert', '2025-03-21 20:00', ''],
    ['parent teacher meeting wed 19th at 5:30pm', 'parent teacher meeting', '2025-03-19 17:30', ''],
    ['finish the friday report tomorrow', 'finish the friday report', '2025-03-13', ''],
    ['tomorrow at 3 call Jim', 'call Jim', '2025-03-13 15:00', ''],
    ['on friday bring cookies to the office', 'bring cookies to the office', '2025-03-14', ''],
    ['meet Joe in 2 hours at the station', 'meet Joe at the station', '2025-03-12 12:00', ''],
    ['meeting on floor 3 tomorrow at 11', 'meeting on floor 3', '2025-03-13 11:00', ''],
    ['clean the oven every first saturday of the month', 'clean the oven', '2025-04-05', 'MONTHLY;BYWEEKDAY=1SA'],
    ['cancel the 30-day trial in 2 weeks', 'cancel the 30-day trial', '2025-03-26', ''],
    ['pizza at 7 with the team on thursday', 'pizza at 7 with the team', '2025-03-13', ''],
    ['night shift friday 10pm to 6am', 'night shift', '2025-03-14 22:00 / 2025-03-15 06:00', ''],
    ['conference may 5-8', 'conference', '2025-05-05 00:00 / 2025-05-08 23:59', ''],
    ['catch 7:52 train tomorrow', 'catch 7:52 train', '2025-03-13', ''],
    ['watch Apollo 13 sunday at 8pm', 'watch Apollo 13', '2025-03-16 20:00', ''],
    ['pay gas bill every 2 months on the 5th', 'pay gas bill', '2025-04-05', 'MONTHLY;BYMONTHDAY=5;INTERVAL=2'],
    ['take vitamin D every morning', 'take vitamin D', '2025-03-12', 'DAILY'],
    ['wake up at 5:45 tomorrow', 'wake up', '2025-03-13 05:45', ''],
    ['on the 20th call Ann at 5', 'call Ann', '2025-03-20 17:00', ''],
    ['every morning walk the dog at 7', 'walk the dog', '2025-03-13 07:00', 'DAILY'],
    ['read pages 10 to 12 tomorrow', 'read pages 10 to 12', '2025-03-13', ''],
    ['work mon to fri 9 to 5', 'work', '2025-03-13 09:00 / 2025-03-13 17:00', 'WEEKLY;BYDAY=MO,TU,WE,TH,FR'],
    ['exam 12 may room 101', 'exam room 101', '2025-05-12', ''],
    ['talk 9 may Anna', 'talk Anna', '2025-05-09', ''],
    ['exam 7 april, room 9', 'exam, room 9', '2025-04-07', ''],
    ['9:30 April 6 haircut', 'haircut', '2025-04-06 09:30', ''],
    ['pay Ann 20 on 5 april', 'pay Ann 20', '2025-04-05', ''],
    ['pay Ben 8.50 friday', 'pay Ben 8.50', '2025-03-14', ''],
    ['pay $12.50 on friday', 'pay $12.50', '2025-03-14', ''],
    ['pay Ann friday 20', 'pay Ann 20', '2025-03-14', ''],
    ['course monday 18-20', 'course', '2025-03-17 18:00 / 2025-03-17 20:00', ''],
    ['call Ann next week', 'call Ann', '2025-03-17', ''],
    ['lunch next monday', 'lunch', '2025-03-17', ''],
    ['lunch friday next week', 'lunch', '2025-03-21', ''],
    ['haircut 6-Apr 9:30', 'haircut', '2025-04-06 09:30', ''],
    ['haircut 6 weeks from now 9:30', 'haircut', '2025-04-23 09:30', ''],
    ['haircut in 2 wks', 'haircut', '2025-03-26', ''],
    ['haircut tmw at ten', 'haircut', '2025-03-13 10:00', ''],
    ['haircut at half past two', 'haircut', '2025-03-12 14:30', ''],
    ['Treffen um 18:00', 'Treffen', '2025-03-12 18:00', ''],
    ['fast 16h tomorrow', 'fast 16h', '2025-03-13', ''],
    ['Kino heute 18:00', 'Kino heute', '2025-03-12 18:00', ''],
    ['Treffen 18:00h', 'Treffen', '2025-03-12 18:00', ''],
    ['завтрак 10:30', 'завтрак', '2025-03-12 10:30', ''],
    ['quarterly report 5pm', 'quarterly report', '2025-03-12 17:00', ''],
    ['call Om 5pm', 'call Om', '2025-03-12 17:00', ''],
    ['haircut friday at ten to five', 'haircut', '2025-03-14 16:50', ''],
    ['train 7:10 sat', 'train 7:10', '2025-03-15', ''],
    ['flight friday 5:15', 'flight 5:15', '2025-03-14', ''],
    ['plumber friday 7 for 2 hours', 'plumber 7 for 2 hours', '2025-03-14', ''],
    ['party friday 8pm-12', 'party', '2025-03-14 20:00 / 2025-03-15 00:00', ''],
    ['party friday 9-1', 'party', '2025-03-14 21:00 / 2025-03-15 01:00', ''],
    ['haircut friday 9 for 45 min', 'haircut', '2025-03-14 09:00 / 2025-03-14 09:45', ''],
    ['shift monday 0700-1930', 'shift', '2025-03-17 07:00 / 2025-03-17 19:30', ''],
    ['shift monday 7-3', 'shift', '2025-03-17 07:00 / 2025-03-17 15:00', ''],
    ['shift monday 7-19:30', 'shift', '2025-03-17 07:00 / 2025-03-17 19:30', ''],
    ['tree guy coming at 4:30', 'tree guy coming', '2025-03-12 16:30', ''],
    ['guests coming saturday, buy wine', 'guests coming, buy wine', '2025-03-15', ''],
    ['buy bread, milk, friday', 'buy bread, milk', '2025-03-14', ''],
    ['study maths 2h friday', 'study maths 2h', '2025-03-14', ''],
    ['table for 2 friday at 8', 'table for 2', '2025-03-14 20:00', ''],
    ['meeting on 5th floor friday', 'meeting on 5th floor', '2025-03-14', ''],
    ['soccer sat at Lincoln Park 9am', 'soccer at Lincoln Park', '2025-03-15 09:00', ''],
    ['soccer sat Lincoln Park 9am', 'soccer Lincoln Park', '2025-03-15 09:00', ''],
    ['call dad sun', 'call dad', '2025-03-16', ''],
    ['Mom birthday Sat', 'Mom birthday', '2025-03-15', ''],
    ['standup mon 9', 'standup', '2025-03-17 09:00', ''],
    ['dentist mon 17', 'dentist', '2025-03-17', ''],
    ['dentist friday 14, 3pm', 'dentist', '2025-03-14 15:00', ''],
    ['course monday 17 to 19', 'course', '2025-03-17 17:00 / 2025-03-17 19:00', ''],
    ['renew license 4/18', 'renew license', '2025-04-18', ''],
    ['Geschenk am 24.4.', 'Geschenk', '2025-04-24', ''],
    ['Steuer bis zum 30.4.', 'Steuer', '2025-04-30', ''],
    ['Treffen 24.4. 18:00 am Bahnhof', 'Treffen am Bahnhof', '2025-04-24 18:00', ''],
    ['Rechnung 114 bis 20.4.', 'Rechnung 114', '2025-04-20', ''],
    ['quiz 3 4/12', 'quiz 3', '2025-04-12', ''],
    ['mar 25 may be late', 'may be late', '2025-03-25', ''],
    ['mar 25 June visits', 'June visits', '2025-03-25', ''],
    ['Tisch für 4 am 24.4.', 'Tisch für 4', '2025-04-24', ''],
    ['run 5 mi 6:30', 'run 5 mi', '2025-03-12 18:30', ''],
    ['party 4/19 #family', 'party #family', '2025-04-19', ''],
    ['tomorrow lesson 3/20', 'lesson 3/20', '2025-03-13', ''],
    ['Sat soccer 9am', 'soccer', '2025-03-15 09:00', ''],
    ['Mon gym 6pm', 'gym', '2025-03-17 18:00', ''],
    ['buy sun cream at 5pm', 'buy sun cream', '2025-03-12 17:00', ''],
    ['call the wed planner 4pm', 'call the wed planner', '2025-03-12 16:00', ''],
    ['dentist tmr 3pm', 'dentist', '2025-03-13 15:00', ''],
    ['wake baby from nap at 3:30', 'wake baby from nap', '2025-03-12 15:30', ''],
    ['wake Ann up at 4:30', 'wake Ann up', '2025-03-13 04:30', ''],
  ])('of "%s" remains "%s", for %s %s', (data, text, dates, rule) => {
    const reply = answerQuickadd({ data, ts, pm_bias: true, date_format: 'US' })
    const said = reply.date || [...new Set([reply.start, reply.end])].join(' / ').replace(/T(\d\d:\d\d):00/g, ' $1')
    expect([reply.text, said, reply.rrule.replace('RRULE:FREQ=', '')]).toEqual([text, dates, rule])
  })

  test.each([
    'write the daily report',
    'buy sun cream now',
    'fix the chair where we sat',
    'plants need sun',
    'register Emma for SAT',
    'read for 2 hours',
    'walk 30 min',
    'end of the week',
    'notes of last friday',
    'buy 1/2 kg flour',
    'order 3/16 drill bit',
    'drill bit 5/16',
    'flour 3/4',
    'cut shelf 11 3/16',
    'cabin 4/12 thru 4/19',
    'Urlaub 12.4. bis 19.4.',
    '24/7 support plan',
    'call Mon Ami',
    'fix friday report',
    'prepare tomorrow’s lunch',
    'look at 3 flats',
    'write 3 to 5 pages',
    'read John 3:16',
    'set thermostat at 21',
    'bake at 350 for 40 minutes',
    'build a model 1:24',
    'increase retries from 3 to 5',
    'try every day shampoo',
    'work until friday',
    'call a week from friday',
    'gym mon, wed and fri',
    'saturday night fever dvd',
    'tomorrow pick up at 3 and drop at 5',
    'meet tomorrow or friday with Ann at 5',
    'call monday about friday party at 5',
    'fix friday report at 5',
    'christmas eve dinner at 7',
    'every month drinks on the last friday',
    'every month call Ann and on the 3rd Bob',
    'on the 15th and 30th of every month pay Bo',
    'every year renew passport in may',
    'weekly report due from Tom',
    'monthly report on the last friday',
    'call mum at 5 or 6',
    'call mum at 5 and dad at 6',
    'think about tomorrow',
    '2 days ago I lent Bob the drill',
    'check in for the flight 24 hours before',
    'move standup from monday to tuesday',
    'sell bike at 200',
    'dentist friday 25th at 3pm',
    'walk every day except sunday',
    'pills every day until 20 april',
    'pills every day for 10 days',
    'half day trip',
    '90s party costumes',
    'noon tea set',
    'noon lunch with Ben',
    'midnight blue paint',
    'call Friday & Partners',
    'watch Friday Night Lights',
    'email April about the budget',
    'march in the parade',
    'send invoice 1042 to Laura',
    'fix bug in version 2.10',
    'take bus 10 to Oak Street',
    'book the night train to Vienna',
    'buy the Sunday Times',
    "prepare slides for monday's meeting",
    'physio every thursday at 4pm until may 1',
    'antibiotics twice a day for 7 days',
    'drop parcel at 12 Oak Street',
    'pick up Dana at gate 7',
    'add 3/4 cup of sugar to the recipe',
    "send yesterday's notes to Kim",
    'ship order in 3-5 days',
    'pay invoice 30 days after delivery',
    'meeting moved to friday at 2',
    'call Sarah re: June 5 invoice',
    'is tomorrow ok for the plumber?',
    'check mail at 9, 12 and 3',
    'date night every 2nd and 4th friday',
    'sort photos from 14 February',
    'photos 14 February',
    'answer the mail from monday',
    'what did we decide on monday?',
    'call Ann a week on tuesday',
    'call Ann a week tomorrow',
    'call Ann monday week',
    'lunch next friday',
    'email Jan 5 photos',
    'haircut firday at 9',
    'haircut febuary 3 9:30',
    'haircut on 6 at 9:30',
    'haircut fridy 9:30',
    'haircut tomorrwo 9:30',
    "new year's eve 10pm",
    'thanksgiving dinner 4pm',
    'invoice paid 6 April 2021',
    'every morning and evening feed the cat',
    'call Ann after 5pm',
    'book club next month',
    'haircut 6 or 7 April',
    'table for 4 oct 9 7pm',
    'pay Lee 12 may 1',
    'support 24/7',
    'car tax 06/26',
    'passport 5 june 27',
    'pay Ann 15 may 20',
    'dentist friday 21',
    'dentist friday 21.03',
    'laundry on sat or sun',
    'laundry sat or sun',
    'dentist mon or wed',
    'door code 0715',
    'study maths 2h',
    'visa two weeks before june 5',
    'meet on the 5th floor',
    'train leaves 9:40, arrives 12:15',
    'Zahnarzt Freitag 14:00',
    'Elternabend Do 19:00',
    'soccer practice t/th 5:30',
    'Kim 12.5.86',
    'dentiste mardi 14:00',
    'dentista mañana 10:00',
    'dentista sabado 10:00',
    'Réunion lun 18h',
    'Middag lör 18:00',
    'Пн 14:30',
    'Réunion 3 mars 18:00',
    'Cita 12 dic 10:00',
    'Cita mar 25 ene 10:00',
    'Cita mar 25 nov 10:00',
    'Cita mar 11 may 10:00',
    'release 2.4.35',
    'Rechnung vom 24.4.',
    'Kita von 8 bis 15:30',
    'Tabletten 8 und 20:00',
    'Garderie de 8h à 17h30',
    'Garderie 9h - 17h30',
    'Sport de 18 à 19h30',
    'Réunion le 12 à 18h',
    'Dentysta w środę 14:30',
    'Spotkanie jutro 18:00',
    'Врач в среду 14:30',
    '会議 明日 18:00',
  ])('"%s" has no date', data => {
    for (const date_format of ['US', 'EU']) {
      expect(answerQuickadd({ data, ts, pm_bias: true, date_format })).toMatchObject({ text: data, parsed_text: '' })
    }
  })

  test.each(['wine on 12/31', 'wine wednesday'])('"%s" is today on that day, also in the evening', data => {
    const reply = answerQuickadd({ data, ts: '2025-12-31T20:00:00', pm_bias: true, date_format: 'US' })
    expect(reply).toMatchObject({ text: 'wine', date: '2025-12-31' })
  })

  test.each(['call mom sunday 7', 'call mom every sunday at 7'])('on a sunday at 20:00, "%s" is the next one', data => {
    const reply = answerQuickadd({ data, ts: '2025-03-16T20:00:00', pm_bias: true, date_format: 'US' })
    expect(reply).toMatchObject({ date: '2025-03-23' })
  })

  test('follows the order of day and month, and the clock of 24 hours', () => {
    const reply = answerQuickadd({ data: 'fly 4/5 at 7', ts: `${ts}-08:00`, pm_bias: false, date_format: 'EU' })
    expect(reply).toMatchObject({ text: 'fly', start: '2025-05-04T07:00:00' })
    const evening = answerQuickadd({ data: 'eat tomorrow at 7 in the evening', ts, pm_bias: false, date_format: 'EU' })
    expect(evening).toMatchObject({ text: 'eat', start: '2025-03-13T19:00:00' })
    const numbered = ['gym mon 17', 'gym mon 18'].map(data =>
      answerQuickadd({ data, ts, pm_bias: false, date_format: 'EU' }),
    )
    expect(numbered).toMatchObject([
      { text: 'gym', date: '2025-03-17' },
      { text: 'gym', start: '2025-03-17T18:00:00' },
    ])
    const french = ['Réunion 1h à 14h', 'Table pour 4 à 20h'].map(data =>
      answerQuickadd({ data, ts, pm_bias: true, date_format: 'EU' }),
    )
    expect(french).toMatchObject([
      { text: 'Réunion 1h', start: '2025-03-12T14:00:00' },
      { text: 'Table pour 4', start: '2025-03-12T20:00:00' },
    ])
    const american = answerQuickadd({ data: 'dinner Dec 24 at 18:00', ts, pm_bias: false, date_format: 'EU' })
    expect(american).toMatchObject({ text: 'dinner', start: '2025-12-24T18:00:00' })
  })
})

/** With a clock of twelve hours and with one of 24. */
const bothClocks = [true, false]

test.each([
  ['dinner friday at 8', '2025-03-14T20:00:00'],
  ['lunch friday at 1', '2025-03-14T13:00:00'],
  ['breakfast friday at 7', '2025-03-14T07:00:00'],
])('"%s" is clear on both clocks', (data, start) => {
  for (const pm_bias of bothClocks)
    expect(answerQuickadd({ data, ts, pm_bias, date_format: 'US' })).toMatchObject({ start })
})

test.each([
  ['haircut next friday 5pm', true],
  ['implement heap until 20 Jan', true],
  ['fix friday report', false],
  ['send notes from last week', false],
  ['ask Bo about friday', false],
  ['buy christmas presents at 5', false],
  ['renew license 12/18', true],
  ['vacation 7/3-7/10', true],
  ['1/12 dentist 2:30pm', true],
  ['12/03/27 dentist 2:30pm', true],
  ['cut shelf 11 3/16', false],
  ['score 9/10 Lena', false],
  ['take 1/2 pill at 8', false],
  ['Zahnarzt Freitag', true],
  ['24.4. Zahnarzt', true],
  ['Zahnarzt 24.04.2025 um 14:30', true],
  ['upgrade to 2.10.1', false],
  ['upgrade lodash to 4.17.21', false],
  ['release 1.0.11', false],
  ['release 1.0.27', false],
  ['Kündigung bis 31.3.27 schicken', true],
  ['appeler Paul 06.12.34.56.78', false],
  ['Aufgabe 2.1. lesen', false],
  ['Next Friday lunch with Kim', true],
  ['Rechnung vom 24.4. zahlen', false],
  ['dentiste 12/1 à 9h', true],
  ['Milch kaufen heute', true],
])('whether "%s" tells a day: %s', (data, names_day) => {
  expect(answerQuickadd({ data, ts, pm_bias: true, date_format: 'US' })).toMatchObject({ names_day, start: '' })
})

test.each('ar cs da de el es fa fi fr he hi hu id it ja ko nb nl pl pt ro ru sk sv th tr uk vi zh'.split(' '))(
  'in the language "%s", an hour beside a day of the week is not today’s',
  language => {
    const weekday = new Intl.DateTimeFormat(language, { weekday: 'long' })
    const lines = Array.from({ length: 7 }, (_, day) => `Ann ${weekday.format(addDays(now, day))} 18:00`)
    const read = lines.map(data => answerQuickadd({ data, ts, pm_bias: false, date_format: 'EU' }))
    expect(read).toMatchObject(lines.map(text => ({ text, start: '', names_day: true })))
  },
)

test.each([
  ['10:00', 'take pills at 9', '12 21:00'],
  ['17:30', 'today at 9 take pills', '12 21:00'],
  ['21:30', 'take pills at 9', '13 09:00'],
  ['21:30', 'take pills at 9 every day', '13 09:00'],
  ['21:30', 'take pills today at 9', ''],
  ['17:30', 'call Ann at 10', '13 10:00'],
  ['17:30', 'call Ann at 7:30', '12 19:30'],
  ['20:00', 'call Ann from 7 to 8', '13 07:00'],
  ['17:30', 'pick up the kids at 3:15', '13 15:15'],
  ['17:30', 'flight at 5', '13 05:00'],
  ['17:30', 'lunch at 12.30', '13 12:30'],
  ['17:30', 'sleep from 11 to 7am', '12 23:00'],
])('at %s, "%s" is the next such hour on both clocks', (time, data, start) => {
  for (const pm_bias of bothClocks) {
    const reply = answerQuickadd({ data, ts: `2025-03-12T${time}:00`, pm_bias, date_format: 'US' })
    expect(reply.start.slice(8, 16).replace('T', ' ')).toBe(start)
  }
})

test.each([
  ['standup at 10', '17 10:00', '17 10:00'],
  ['call Ann at 3', '17 15:00', '17 15:00'],
  ['gym at 7', '', '17 07:00'],
  ['call Ann tomorrow at 10', '13 10:00', '13 10:00'],
  ['call Ann in an hour', '12 11:00', '12 11:00'],
  ['Kino heute 18:00', '12 18:00', '12 18:00'],
  ['set thermostat to 21', '', ''],
])('on the page of monday the 17th, "%s" is %s', (data, ...starts) => {
  const read = bothClocks.map(pm_bias => answerQuickadd({ data, ts, pm_bias, date_format: 'US', day: '2025-03-17' }))
  expect(read.map(({ start }) => start.slice(8, 16).replace('T', ' '))).toEqual(starts)
})

test.each([
  { text: 'milk tomorrow', title: 'milk', dates: 'Mar 13 / Mar 14', date: '2025-03-13' },
  { text: 'plan #work friday', title: 'plan', dates: 'Mar 14 / Mar 15', date: '2025-03-14' },
  { text: 'tomorrow 11-1pm', title: 'tomorrow 11-1pm', dates: 'Mar 13 11:00 / Mar 13 13:00', date: '' },
  { text: 'nothing #here', title: 'nothing', dates: '', date: '' },
])('the built-in parser reads "$text"', ({ text, ...expected }) => {
  const result = parseQuickAddText(text, now)
  expect({ title: result.title, dates: datesOf(result), date: result.date }).toEqual(expected)
})

/** Of a Tuesday, the 28 December 2027. */
const ordinaryDays = {
  '2028-04-06': ['6 April', 'April 6', '6th of April', '6 Apr', '2028-04-06', 'thursday 6 April', 'Thu, April 6'],
  '2027-12-31': ['friday'],
  '2027-12-29': ['tomorrow'],
  '2028-01-04': ['next tuesday'],
}
const exactHours = {
  '9:30': '09:30',
  '9am': '09:00',
  '9:30am': '09:30',
  '14:00': '14:00',
  '9:00-10:30': '09:00–10:30',
  'at 9': '09:00',
  'at 14:00': '14:00',
  'at 14': '14:00',
  'at 14.30': '14:30',
  'at 9-12': '09:00–12:00',
  'at 3': '15:00',
  '3:15': '15:15',
  '07:30': '07:30',
}
/** Behind a day they are hours. Before it they can be anything: "pay Ann 9 friday". */
const bareHours = { '9': '09:00', '3': '15:00', '9.30': '09:30', '9-12': '09:00–12:00', '7-3': '07:00–15:00' }
/** In the morning or in the evening? With a clock of twelve hours nobody can tell. */
const openHours = { '7:45': '07:45', 'at 7': '07:00', 'at 7-9': '07:00–09:00' }

test.each([
  { date_format: 'US', figures: '4/6', pm_bias: true },
  { date_format: 'EU', figures: '6/4', pm_bias: true },
  { date_format: 'EU', figures: 'thu 6/4', pm_bias: false },
])('reads the ordinary forms where people write $figures', ({ date_format, figures, pm_bias }) => {
  const days = { ...ordinaryDays, '2028-04-06': [...ordinaryDays['2028-04-06'], figures] }
  const lines = Object.entries(days).flatMap(([date, names]) => names.flatMap(day => linesWith(day, date, pm_bias)))
  const read = lines.map(([line]) => {
    const { text, date, start, end } = answerQuickadd({
      data: `haircut ${line}`,
      ts: '2027-12-28T10:00:00',
      pm_bias,
      date_format,
    })
    const hours = [...new Set([start, end])].map(moment => moment.slice(11, 16)).join('–')
    return [line, `${text} ${date || start.slice(0, 10)} ${hours}`.trim()]
  })
  expect(read).toEqual(lines)
})

/** Each with what is read. */
function linesWith(day: string, date: string, isTwelveHours: boolean): string[][] {
  // "4/6" alone can be an amount.
  const isAmount = /^\d\/\d$/.test(day)
  const exact = Object.entries({ ...exactHours, ...(isTwelveHours ? {} : openHours) }).flatMap(([hour, hours]) =>
    [`${day} ${hour}`, `${day}, ${hour}`, `${hour} ${day}`].map(line => [line, `haircut ${date} ${hours}`]),
  )
  const open = Object.keys(isTwelveHours ? openHours : {}).flatMap(hour =>
    [`${day} ${hour}`, `${hour} ${day}`].map(line => [line, `haircut ${hour} ${date}`]),
  )
  const bare = Object.entries(bareHours).flatMap(([hour, hours]) => [
    // "Table for 6 April 9" can be on either day.
    [
      `${day} ${hour}`,
      /\d Apr(?:il)? \d$/.test(`${day} ${hour}`) ? `haircut ${day} ${hour}` : `haircut ${date} ${hours}`,
    ],
    [`${day}, ${hour}`, `haircut ${date} ${hours}`],
    ...(isAmount || day.startsWith('April') ? [] : [[`${hour} ${day}`, `haircut ${hour} ${date}`]]),
  ])
  return [[day, isAmount ? `haircut ${day}` : `haircut ${date}`], ...exact, ...open, ...bare]
}

test('a day ends at 23:59 sharp, and the fields of a reply have two names', () => {
  const reply = { text: 'a', labelsList: ['#b'], rrule: 'RRULE:FREQ=DAILY', start_time: '2025-03-12T00:00:00' }
  const whole = normalizeQuickAddResult({ ...reply, end_time: '2025-03-12T23:59:00' })
  expect(whole).toMatchObject({ title: 'a', labels: ['#b'], recurrence: 'RRULE:FREQ=DAILY' })
  expect(datesOf(whole)).toBe('Mar 12 / Mar 13')
  expect(datesOf(normalizeQuickAddResult({ ...reply, end: '2025-03-12T23:59:30' }))).toBe('Mar 12 0:00 / Mar 12 23:59')
})

test('a parser that fails or stays silent leaves the text to the next one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const parsers = [() => Promise.reject(new Error('gone')), () => Promise.resolve(null)]
  const service = new NlpService({ dateTimeOptions: () => Promise.resolve(null), parsers })
  expect(datesOf(await service.quickAdd('milk tomorrow', now))).toBe('Mar 13 / Mar 14')
})
