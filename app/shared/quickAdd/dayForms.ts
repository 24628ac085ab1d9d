import { add, addDays, isSameDay, isSameMonth, isSameWeek, nextMonday, startOfDay } from 'date-fns'
import { otherMonths } from './otherLanguages'
import { count, readCount, words } from './readCount'
import type { QuickaddOptions } from './QuickAddResult'
import type { Form, Meaning, Said, Unit } from './TimeWords'

export const dayCodes = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA']
const monthCodes = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

const weekday =
  '(?:(?:mon|tues|wednes|thurs|fri|satur|sun|week|work)days?|weekends?|mon|tues?|weds?|thu(?:rs?)?|fri|sat|sun)'
export const months =
  '(?:jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sep(?:t(?:ember)?)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)'
const and = '(?:,? ?(?:and|&|\\+) ?|, ?| ?/ ?| )'
const to = '(?: ?[-–] ?| (?:to|till|until|through) )'
const number = '(?:3[01]|[12]\\d|0?[1-9])'
const date = `(?:(?<first>${number})(?:st|nd|rd|th|\\.)?${to})?(?:the )?(?<date>${number})(?:st|nd|rd|th|\\.)?`
const year = '(?:,? (?<year>(?:19|20)\\d\\d))?'
/** "12/5/86" is a birthday. */
const shortYear = '(?<year>20\\d\\d|[2-4]\\d)'
const ordinal = `(?<date>${number}(?:st|nd|rd|th)|(?<=the )(?:${words.ordinals})|(?:${words.ordinals})(?= of ))`
/** "Every first monday" is that of a month, as "every 1st monday" is. */
const interval = `(?<interval>other|\\d{1,2}(?:nd|rd|th)?|${words.numbers}|(?!first)(?:${words.ordinals}))`
const partOfDay = '(?:morning|afternoon|evening|night)'
const ofMonth = `(?:of|in) (?:(?:the |every |each )?month|(?<month>${months}))`

const days: Form[] = [
  ['today|tonight|this (?:morning|afternoon|evening)', (_, now) => onDay(now)],
  ['tom+or+ow|tmr?w|tmr(?:ow)?', (_, now) => onDay(addDays(now, 1))],
  ['(?:the )?day after tomorrow', (_, now) => onDay(addDays(now, 2))],
  [`(?:(?<before>${weekday}) )?next week(?:,? (?:on )?(?<after>${weekday}))?`, readNextWeek],
  [
    `(?:in |(?=[\\w ]+ from (?:now|today)))${count} (?<unit>day|week|wk|fortnight|month|year)s?(?:['’]? time| from (?:now|today))?`,
    readDistance,
  ],
  [`(?<from>from )?(?:the )?${date}(?: of |-| )?(?<month>${months})\\.?${year}`, readDate],
  [`(?<month>${months})\\.? (?:the )?${date}${year}`, readDate],
  ['(?<year>20\\d\\d)-(?<month>\\d\\d)-(?<date>\\d\\d)', readDate],
  [`(?<one>${number})/(?<other>${number})(?:/${shortYear})?`, readFigures],
  [`(?<one>${number})\\.(?<other>${number})\\.(?<year>20\\d\\d|2\\d)?`, readFigures],
  [`(?<lead>(?:this |next |the )coming |this |next )?(?<days>${weekday}(?:${and}${weekday})*)\\.?`, readWeekdays],
  [`(?<name>${weekday}),? (?<date>1[3-9]|2\\d|3[01])(?!${to}\\d| (?:of |${months}))`, readNumberedWeekday],
  [`(?<name>${weekday}),? (?<date>${number})\\.(?:0[1-9]|1[0-2])(?!\\.)`, readNumberedWeekday],
  // With an hour, "mon-fri" is every one of these days.
  [`(?<first>${weekday})${to}(?<last>${weekday})(?:(?= (?:at )?(?<clock>\\d))|)`, readWeekdayRange],
  [`(?:the )?${ordinal}(?: of (?:the|every|each) month)?`, readDayOfMonth],
  [`(?<=\\bon )(?<date>${number})`, said => ({ ...readDayOfMonth(said), needs: 'day before' })],
  [
    `(?:the )?(?<place>[1-4](?:st|nd|rd|th)|first|second|third|fourth|last) (?<name>${weekday}|day)(?: ${ofMonth})?`,
    readPlace,
  ],
  [`(?:at )?(?:the )?end ${ofMonth}`, readPlace],
]

/** A day, but which one? */
const unknownDays = [
  'biweekly|last night|(?:this|next) (?:week(?:end)?|month|year|night)',
  `(?:in|early|late|mid) (?:${months}|spring|summer|autumn|fall|winter)`,
  `${count} (?:day|week|month)s?(?: on| from| after| before)? (?:today|tomorrow|${weekday})`,
  `(?:today|tomorrow|${weekday}) week|${weekday} after next|week \\d\\d?|(?:good|black) friday|cyber monday`,
  `(?:(?:the )?(?:${count} )?(?:day|week|month)s?|the ${weekday}) (?:after|before)`,
  `${number}/${number}[-–]${number}/${number}`,
  // "Dentista mar 12 ene" and "mar 12 nov" are on a tuesday, but "mar 12 may be late" is not.
  `mar\\.? ${number} (?:de )?(?:(?!(?:jan|april|may|june) [a-z])${months}|${otherMonths})`,
  // "Table for 4 oct 9".
  `${number} ${months} ${number}(?!${to}| ?(?:[ap]\\.?m\\b|o['’]?clock))`,
  // "5 june 27" and "pay 15 may 20".
  `(?:${number} ${months}|${months} ${number}),? ['’]?(?:1[3-9]|[2-9]\\d)(?! ?[-–])`,
  "christmas(?: eve| day)?|xmas|easter(?: (?:sun|mon)day)?|new year(?:['’]?s)?(?: eve| day)?|nye|halloween|thanksgiving|valentine['’]?s",
]

export const dayForms: Form[] = [
  ...days.map(([words, read]): Form => [`(?:(?<every>every|each) (?:${interval} )?)?(?:${words})`, read]),
  ...unknownDays.map((words): Form => [words, () => null]),
  [`(?:every|each) (?:${interval} )?(?<unit>day|week|month|year|quarter|fortnight|${partOfDay})s?`, readPeriod],
  [
    `(?<unit>daily|everyday|weekly|fortnightly|monthly|quarterly|yearly|annually)(?=\\s*$|,? (?:at|on|by|from|starting|\\d)|(?<=weekly) ${weekday}\\b)`,
    readPeriod,
  ],
  // "18:00 am Bahnhof" is German.
  [`(?:at )?(?:${partOfDay}|(?<!:\\d\\d )[ap]m)`, () => ({ needs: 'day before' })],
  [`in the ${partOfDay}`, () => ({ needs: 'company' })],
]

export function onDay(date: Date): Meaning {
  const day = startOfDay(date)
  return { day, fits: other => isSameDay(day, other), comes: 'once' }
}

const periods: [beginning: RegExp, unit: Unit, interval: number][] = [
  [/^(?:week|wk)/i, 'week', 1],
  [/^fort/i, 'week', 2],
  [/^month/i, 'month', 1],
  [/^quarter/i, 'month', 3],
  [/^(?:year|annual)/i, 'year', 1],
]

/** "Quarterly" is every 3 months, and "every evening" every day. */
function readPeriod({ interval, unit = '' }: Said) {
  const [, name = 'day', length = 1] = periods.find(([beginning]) => beginning.test(unit)) ?? []
  return { every: { unit: name, interval: length * readCount(interval) } }
}

function readDistance({ count, unit }: Said, now: Date): Meaning {
  const { every } = readPeriod({ interval: count, unit })
  return onDay(add(now, { [`${every.unit}s`]: every.interval }))
}

function readDate({ from, first, date = '', month = '', year }: Said): Meaning | null | undefined {
  // "Photos from 14 February".
  if (from && !first) return undefined
  const number = /\d/.test(month) ? parseInt(month) - 1 : monthCodes.indexOf(month.slice(0, 3).toLowerCase())
  const isOn = (date: string) => (day: Date) => day.getDate() === parseInt(date) && day.getMonth() === number
  const fits = isOn(first ?? date)
  const ends = first ? { ends: isOn(date) } : {}
  if (!year) return { fits, comes: 'year', ...ends }
  const day = new Date(parseInt(year.padStart(4, '20')), number, parseInt(first ?? date))
  return fits(day) ? { ...onDay(day), ...ends } : null
}

/** "1/2" can be an amount, and "24/7" is no day. With points, the day comes first everywhere. */
function readFigures({ text = '', one = '', other = '', year }: Said, _: Date, { date_format }: QuickaddOptions) {
  const isDayFirst = text.includes('.') || parseInt(one) > 12 || (date_format === 'EU' && parseInt(other) <= 12)
  const [date, month] = isDayFirst ? [one, other] : [other, one]
  const meaning = parseInt(month) > 12 ? undefined : readDate({ date, month, year })
  return meaning && !year ? { ...meaning, needs: 'company' as const } : meaning
}

function weekdaysOf(text: string): number[] {
  const names = text.toLowerCase().match(new RegExp(weekday, 'g')) ?? []
  return names.flatMap(name => {
    if (/^w(?:ee|or)kday/.test(name)) return [1, 2, 3, 4, 5]
    return name.startsWith('weekend') ? [6, 0] : dayCodes.indexOf(name.slice(0, 2).toUpperCase())
  })
}

function onWeekdays(numbers: number[]): Meaning {
  const rule = `BYDAY=${numbers.map(number => dayCodes[number]).join(',')}`
  return { fits: day => numbers.includes(day.getDay()), comes: 'week', rule }
}

function readWeekdays({ every, lead, days = '' }: Said, now: Date): Meaning | null | undefined {
  const numbers = weekdaysOf(days)
  const meaning = onWeekdays(numbers)
  if (every) return meaning
  if (/(?:day|weekend)s$/i.test(days)) return { ...meaning, every: { interval: 1 } }
  // On a tuesday, "next friday" is that of this week for some, and of the next one for others.
  if (/^next $/i.test(lead ?? '')) {
    const [coming = now] = [1, 2, 3, 4, 5, 6, 7].map(count => addDays(now, count)).filter(meaning.fits!)
    return isSameWeek(coming, now, { weekStartsOn: 1 }) ? { ...meaning, fits: () => false } : onDay(coming)
  }
  if (/^(?:week|work)/i.test(days)) return lead ? meaning : undefined
  if (numbers.length > 1) return null
  return !lead && /^(?:wed|sat|sun)$/i.test(days) ? { ...meaning, needs: 'company' } : meaning
}

/** "Friday 22" is the coming friday if that is the 22nd. Otherwise it can be a later one, or 22 of something. */
function readNumberedWeekday({ every, name = '', date = '' }: Said, now: Date): Meaning | null | undefined {
  const { fits } = onWeekdays(weekdaysOf(name))
  const days = Array.from({ length: 35 }, (_, count) => addDays(now, count))
  const place = days.findIndex(day => fits!(day) && day.getDate() === parseInt(date))
  if (place >= 7) return null
  return every || place < 0 ? undefined : onDay(days[place]!)
}

function readNextWeek({ before, after }: Said, now: Date): Meaning {
  const [number = 1] = weekdaysOf(before ?? after ?? '')
  return onDay(addDays(nextMonday(now), (number + 6) % 7))
}

function readWeekdayRange({ first = '', last = '', clock }: Said): Meaning {
  const [from = 0, to = 0] = [weekdaysOf(first)[0], weekdaysOf(last)[0]]
  if (clock === undefined) return { ...onWeekdays([from]), ends: day => day.getDay() === to }
  const numbers = Array.from({ length: ((to - from + 7) % 7) + 1 }, (_, index) => (from + index) % 7)
  return { ...onWeekdays(numbers), every: { interval: 1 } }
}

function readDayOfMonth({ text = '', every, date }: Said): Meaning {
  const number = readCount(date)
  const meaning: Meaning = { fits: day => day.getDate() === number, comes: 'month' }
  return every || /^the|month/i.test(text) ? meaning : { ...meaning, needs: 'company' }
}

/** "The first friday in june", "every last day of the month". */
function readPlace({ text = '', place = 'last', name = 'day', month }: Said): Meaning | null | undefined {
  const isDay = name === 'day'
  if (isDay && !/ (?:of|in) /i.test(text)) return undefined
  // "Last friday" is over, and "the first monday of the month" may be each of them.
  if (!isDay && !month && !/every|each/i.test(text)) return null
  const number = /last/i.test(place) ? -1 : readCount(place)
  const [weekdayNumber] = weekdaysOf(name)
  const length = isDay ? 1 : 7
  const isPlace = (day: Date) =>
    number < 0 ? !isSameMonth(day, addDays(day, length)) : Math.ceil(day.getDate() / length) === number
  const isInMonth = (day: Date) => !month || monthCodes[day.getMonth()] === month.slice(0, 3).toLowerCase()
  return {
    fits: day => (isDay || day.getDay() === weekdayNumber) && isPlace(day) && isInMonth(day),
    comes: month ? 'once' : 'month',
    rule: isDay ? `BYMONTHDAY=${number}` : `BYWEEKDAY=${number}${dayCodes[weekdayNumber!]}`,
  }
}
