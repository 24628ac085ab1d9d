import { addDays, addMonths, format, getDaysInMonth, isLeapYear, isSameMonth, set, startOfDay } from 'date-fns'

/** A text as the parser of dates knows it, and where each part of it stands in the typed one. */
interface SpelledOut {
  text: string
  placeOf: (index: number, length: number) => { from: number; to: number }
}

type Groups = Partial<Record<string, string>>
type Spelling = [said: string, spell: (groups: Groups, now: Date) => string]

const month = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*\\.?'
const dayOfMonth = '[0-3]?\\d(?:st|nd|rd|th)?'
const weekday = '(?:sun|mon|tues?|wed(?:nes)?|thu(?:rs?)?|fri|sat(?:ur)?)(?:day)?'
const dayWord = `(?:today|tonight|tomorrow|tmrw?|${weekday})`
const namedDay = `\\b(?:${dayWord}|${month} ${dayOfMonth}|${dayOfMonth} (?:of )?${month}),? `
const hour = '(?:2[0-4]|1\\d|0?\\d)'
const time = `${hour}(?::[0-5]\\d)?(?: ?[ap]\\.?m)?`
const hourOfClock = '(?<hours>1[0-2]|[1-9])\\b'
const numbers = ['one', 'two', 'three', 'four', 'five', 'six']
/** Stands for words that are no date, although the parser would take them for one. */
const NO_DATE = 'some'

const spellings: Spelling[] = [
  ['\\b(?:the )?day after tomorrow\\b', () => 'overmorrow'],
  ['\\bthis evening\\b', () => 'tonight'],
  ['\\bin a fortnight\\b', () => 'in 2 weeks'],
  ['\\bin (?:a|one) month\\b', () => 'in 1 month'],
  [
    `\\bin (?:(?:an|one) hour and a half|(?<hours>\\d|an?|${numbers.join('|')}) and a half hours?)\\b`,
    ({ hours = '1' }) =>
      `in ${((parseInt(hours) || numbers.indexOf(hours.toLowerCase()) + 1 || 1) + 0.5) * 60} minutes`,
  ],
  [
    `\\b(?:the )?(?<place>first|second|third|fourth|last|1st|2nd|3rd|4th) (?<weekday>${weekday}) (?:in|of) (?<month>${month})(?=\\W|$)`,
    ({ place, weekday, month }, now) => spellDay(findWeekdayOfMonth(place!, weekday!, month!, now)),
  ],
  // "Tuesday 25th" is the next 25th, if that is a Tuesday. From 25 on, a figure can't be an hour.
  [
    `\\b(?<weekday>${weekday}),? (?:the )?(?<date>[0-3]?\\d(?=st|nd|rd|th)|2[5-9]|3[01])(?:st|nd|rd|th|(?=\\s*$| at ))(?!,? (?:of )?${month}\\b)`,
    ({ weekday, date }, now) => {
      const day = nextDayOfMonth(parseInt(date!), now)
      return day && isWeekday(day, weekday!) ? spellDay(day) : NO_DATE
    },
  ],
  // The parser takes the 14 of "from 14 jun" for an hour.
  [`\\bfrom (?=${dayOfMonth} (?:of )?${month}\\b)`, () => ''],
  // "Pay Ann 20 on friday" names an amount.
  [
    `(?<= )(?<!\\b(?:at|about|around|from|to|till?|until|by|between|and|or|the|${month}) |[-–@:] )${hour}(?= (?:(?:on|by|this|next|due|in) )?(?:${dayWord}|week|\\d+ (?:day|week)s?|the ${dayOfMonth}|\\d+/\\d+|${month} \\d)\\b)`,
    () => NO_DATE,
  ],
  [
    `\\bfrom (?:the )?(?<first>${dayOfMonth}) to (?:the )?(?<last>${dayOfMonth} (?:of )?${month})(?= |$)`,
    ({ first, last }) => `${first}-${last}`,
  ],
  // Figures behind a day are hours.
  [
    `(?<=${namedDay})(?<from>${hour}) ?[-–] ?(?<to>${hour})(?= ?[ap]\\.?m|,? |,?$)(?! ?${month}(?: |$))`,
    ({ from, to }) => `${from}:00-${to}:00`,
  ],
  [`(?<=\\b${dayWord},? )(?<hours>${hour})(?=\\s*$)`, ({ hours }) => `${hours}:00`],
  ['(?<=^|\\s)@ ?(?=\\d)', () => 'at '],
  // Without a day or "pm", "between 2 and 4" may count anything.
  [
    `\\bbetween (?<from>${time}) and (?<to>${time})(?= ?[ap]\\.?m\\b| (?:on )?${dayWord}\\b)|(?<=${dayWord},? )between (?<first>${time}) and (?<last>${time})\\b`,
    ({ from, to, first, last }) => `from ${from ?? first} to ${to ?? last}`,
  ],
  // "Tomorrow 10 eggs" names no hour.
  [
    `(?<=\\b${dayWord} )[12]\\d(?= (?!(?:[ap]\\.?m|o|h|at|with|for|in|on|of|and|or|to|till|until|${month})\\b)[a-z])`,
    () => NO_DATE,
  ],
  [
    `\\b(?:at )?half past ${hourOfClock}|\\bat half ${hourOfClock.replace('hours', 'half')}`,
    said => `at ${said['hours'] ?? said['half']}:30`,
  ],
  [`\\b(?:at )?(?:a )?quarter past ${hourOfClock}`, ({ hours }) => `at ${hours}:15`],
  [`\\b(?:at )?(?:a )?quarter to ${hourOfClock}`, ({ hours }) => `at ${((Number(hours) + 10) % 12) + 1}:45`],
  // "At 7 tomorrow evening": the parser would leave the evening out, and take the 7 of a 24-hour clock for the morning's.
  [
    `\\bat (?<hours>${hour})(?<minutes>:[0-5]\\d)?(?<day> (?:on )?${dayWord})? (?:in the )?(?<part>morning|afternoon|evening)\\b`,
    spellHalfOfDay,
  ],
  [
    `\\bin the (?<part>morning|afternoon|evening) at (?<hours>${hour})(?<minutes>:[0-5]\\d)?\\b(?! ?[ap]\\.?m)`,
    spellHalfOfDay,
  ],
  // "Movie night friday at 8" names the movie night. What else the word tells, `halfOfDay` knows.
  [
    `(?<!${namedDay}|\\b(?:this|in the|every|each|last|overmorrow|\\d+) |\\| ?)\\b(?:morning|afternoon|evening|night)\\b`,
    () => NO_DATE,
  ],
  ['\\bweds\\b', () => 'wed'],
  [
    '\\bat (?<hours>[01]?\\d|2[0-3])(?<minutes>[0-5]\\d)(?=\\s*$| (?:on|with|for)\\b)',
    ({ hours, minutes }) => `at ${hours}:${minutes}`,
  ],
  ['\\b(?<hours>[01]?\\d|2[0-3])h(?<minutes>[0-5]\\d)\\b', ({ hours, minutes }) => `${hours}:${minutes}`],
  ['\\bat (?<hours>[01]?\\d|2[0-3])h\\b', ({ hours }) => `at ${hours}:00`],
  // The parser leaves out what the current year does not have.
  [
    '\\b(?:feb(?:ruary)?\\.? 29(?:th)?|29(?:th)?(?: of)? feb(?:ruary)?)\\b(?!,? \\d{4})',
    (_, now) => `29 February ${nextLeapYear(now)}`,
  ],
]
const europeanSpellings: Spelling[] = [
  ['(?<=^|\\s)(?<day>[0-3]?\\d)\\.(?<month>1[0-2]|0?[1-9])\\.(?=\\s|$)', ({ day, month }) => `${day}/${month}`],
  [
    '(?<=\\b(?:on|by|due|before) )(?<day>[0-3]?\\d)\\.(?<month>1[0-2]|0?[1-9])(?=\\s|$)',
    ({ day, month }) => `${day}/${month}`,
  ],
]

const compile = (list: Spelling[]) => list.map(([said, spell]) => ({ pattern: new RegExp(said, 'gi'), spell }))
const [everywhere, inEurope] = [compile(spellings), compile([...europeanSpellings, ...spellings])]

/** People say "at half past 9", "friday 10-11" or "17h30" for what the parser knows as "9:30" and the like. */
export function spellOut(typed: string, now: Date, isEuropean: boolean): SpelledOut {
  let text = typed
  const places = Array.from({ length: typed.length }, (_, index) => ({ from: index, to: index + 1 }))
  for (const { pattern, spell } of isEuropean ? inEurope : everywhere) {
    for (const { 0: said, index, groups = {} } of [...text.matchAll(pattern)].reverse()) {
      const spelled = spell(groups, now)
      const end = index + said.length
      const place = { from: places[index]!.from, to: places[end - 1]!.to }
      text = text.slice(0, index) + spelled + text.slice(end)
      places.splice(index, said.length, ...Array.from(spelled, () => place))
    }
  }
  return { text, placeOf: (index, length) => ({ from: places[index]!.from, to: places[index + length - 1]!.to }) }
}

/** One whose 29 February is still to come, or is today. */
function nextLeapYear(now: Date): number {
  const isOver = now.getMonth() > 1
  for (let year = now.getFullYear() + (isOver ? 1 : 0); ; year++) if (isLeapYear(new Date(year, 0))) return year
}

function spellHalfOfDay({ day = '', hours, minutes = ':00', part }: Groups): string {
  const half = Number(hours) > 12 ? '' : part?.toLowerCase() === 'morning' ? 'am' : 'pm'
  return `${day} at ${hours}${minutes}${half}`.trimStart()
}

function spellDay(day: Date): string {
  return format(day, 'd MMMM yyyy')
}

/** The next one, which may be today. Not every month has a 31st. */
export function nextDayOfMonth(date: number, now: Date): Date | undefined {
  const months = [0, 1, 2, 3].map(count => addMonths(set(startOfDay(now), { date: 1 }), count))
  return months
    .filter(month => date <= getDaysInMonth(month))
    .map(month => set(month, { date }))
    .find(day => day >= startOfDay(now))
}

function isWeekday(day: Date, name: string): boolean {
  return format(day, 'EEE').toLowerCase() === name.slice(0, 3).toLowerCase()
}

/** The "last friday" of the next June, for example. */
function findWeekdayOfMonth(place: string, weekday: string, month: string, now: Date): Date {
  const count = ['first', 'second', 'third', 'fourth'].indexOf(place.toLowerCase()) + 1 || parseInt(place)
  for (let day = startOfDay(now); ; day = addDays(day, 1)) {
    const isPlace = count ? Math.ceil(day.getDate() / 7) === count : !isSameMonth(day, addDays(day, 7))
    if (isPlace && isWeekday(day, weekday) && format(day, 'MMM').toLowerCase() === month.slice(0, 3).toLowerCase())
      return day
  }
}
