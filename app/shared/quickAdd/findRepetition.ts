import { addDays, isSameMonth } from 'date-fns'

/** Words like "every other Monday". */
export interface Repetition {
  /** Its words. In "every month pay rent on the 1st" they stand in two places. */
  places: { index: number; text: string }[]
  /** "Every year", "week" or "month" alone does not say on which day. */
  needsDay: boolean
  /** "Every monday" does, "every day" and "every month" don't. */
  namesDay: boolean
  /** The "evening" of "every friday evening". */
  partOfDay: string
  /** It comes on a date, not on a weekday. */
  isByDate: boolean
  /** The first day of the repetition that is not before the given one. */
  firstDayFrom(day: Date): Date
  /** "Every month" means the day of the month on which it begins. */
  ruleFrom(start: Date): string
}

const dayCodes = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA']
const frequencies = { day: 'DAILY', week: 'WEEKLY', month: 'MONTHLY', year: 'YEARLY' }
type Unit = keyof typeof frequencies
/** What a word means, and how many of them. */
const periods: Record<string, [Unit, number]> = {
  daily: ['day', 1],
  weekly: ['week', 1],
  fortnightly: ['week', 2],
  fortnight: ['week', 2],
  monthly: ['month', 1],
  quarterly: ['month', 3],
  quarter: ['month', 3],
  yearly: ['year', 1],
  annually: ['year', 1],
}
const counts: Record<string, number> = {
  other: 2,
  two: 2,
  second: 2,
  three: 3,
  third: 3,
  four: 4,
  fourth: 4,
  five: 5,
  six: 6,
}

const weekday = '(?:sun|mon|tues?|wed(?:nes)?|thu(?:rs?)?|fri|sat(?:ur)?)(?:days?)?'
const and = '(?:,? ?(?:and|&|\\+) ?|, ?| ?\\/ ?| )'
const to = '(?: ?[-–] ?| to | through )'
const weekdays = `(?:(?:weekday|workday|weekend)s?|${weekday}${to}${weekday}|${weekday}(?:${and}${weekday})*)\\b`
const ordinalWords = ['first', 'second', 'third', 'fourth', 'fifth', 'sixth', 'seventh', 'eighth', 'ninth', 'tenth']
const ordinal = `(?:(?:3[01]|[12]\\d|[1-9])(?:st|nd|rd|th)|${ordinalWords.join('|')})`
const count = `(?<count>[1-9]\\d{0,2}(?:nd|rd|th)?|${Object.keys(counts).join('|')})`
const timeOfDay = '\\d{1,2}(?:[:.]\\d\\d| ?[ap]\\.?m| ?[-–] ?\\d{1,2} ?[ap]\\.?m)'
/** Beside an hour it belongs to that. */
const partOfDay = `(?: (?<part>morning|afternoon|evening|night)\\b(?! at\\b| ${timeOfDay}))?`
const period = `(?:every|each) ?(?:${count} )?(?:(?<days>${weekdays})${partOfDay}|(?<unit>day|week|month|year|fortnight|quarter)s?)`
/** In "the daily report" nothing repeats. */
const ending = `(?=\\s*$|,? (?:at|on|by|from|starting|${timeOfDay})\\b)`
const adverb = `(?<!\\bthe )(?<adverb>daily|weekly|fortnightly|monthly|quarterly|yearly|annually)${ending}`
const dayOfMonth = `(?:first|second|third|fourth|[1-4](?:st|nd|rd|th)|last) (?:day|${weekday})\\b`
const month = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*'
const detail = `(?: on (?:(?<onDays>${weekdays})|the (?:${dayOfMonth}|(?<onDate>${ordinal})(?! (?:of )?${month}))))?`
const pluralDay = '(?:sun|mon|tues|wednes|thurs|fri|satur)days'
const plural = `${pluralDay}(?:${and}${pluralDay})*`
const pattern = new RegExp(
  `\\b(?:${[
    `(?:every|each) ${dayOfMonth} of (?:the|every|each) month`,
    `(?:the )?${dayOfMonth} of (?:every|each) month`,
    `(?:on )?(?:the )?(?<dateOf>${ordinal}) of (?:every|each) month`,
    '(?:(?:at|by) )?(?:the )?(?<end>end) of (?:every|each) month',
    `(?:every|each) (?:first|1st|last) ${weekday}`,
    // The date itself is read with all others.
    `(?<yearly>every|each)(?= (?:${month} \\d|\\d{1,2}(?:st|nd|rd|th)? (?:of )?${month}\\b))`,
    '(?<daily>every|each)(?= (?:morning|afternoon|evening|night) at \\d)',
    '(?:every|each) (?:morning|afternoon|evening|night)(?=\\s*$)',
    `(?:${period}|${adverb})${detail}`,
    `(?:on )?(?<!\\btgi )(?<plural>${plural}|on (?:weekdays|weekends)|(?:weekdays|weekends)(?= (?:at|from|${timeOfDay})))${ending}`,
    // With a time, these are no days in a row.
    `(?<range>${weekday}${to}${weekday})(?= (?:at \\d|${timeOfDay}))`,
    `every (?<date>${ordinal})(?= *$| at| of)(?: of the month)?`,
  ].join('|')})\\b`,
  'gi',
)

const describes =
  /^(?:['’]s\b| (?!(?:at|on|by|from|starting|beginning|before|after|in|for|with|until|and|or|to|the \d|(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]* \d)\b)[a-z])/i

/** The last one of a text. */
export function findRepetition(text: string): Repetition | null {
  const match = [...text.matchAll(pattern)].at(-1)
  if (!match || isDescription(text, match)) return null

  const said = (name: string) => match.groups?.[name]?.toLowerCase() ?? ''
  const inMonth = readDayOfMonth(said('end') ? 'last day of the month' : match[0].toLowerCase())
  const days = readWeekdays(said('days') || said('onDays') || said('plural') || said('range'))
  const ownDate = readOrdinal(said('date') || said('onDate') || said('dateOf'))
  const word = said('adverb') || said('unit')
  const [named, size] = periods[word] ?? [word as Unit | '', 1]
  const unit = inMonth || ownDate ? 'month' : days.length ? 'week' : named || (said('yearly') ? 'year' : 'day')
  const needsDay = unit !== 'day' && !inMonth && !ownDate && !days.length
  const elsewhere = needsDay && unit === 'month' ? findDateElsewhere(text, match) : null
  const date = ownDate ?? elsewhere?.date ?? null
  const interval = size * (counts[said('count')] ?? parseInt(said('count') || '1'))
  const fits = (day: Date) => (days.length ? days.includes(day.getDay()) : !date || day.getDate() === date)

  return {
    places: [{ index: match.index, text: match[0] }, ...(elsewhere ? [elsewhere] : [])],
    needsDay: needsDay && !elsewhere,
    namesDay: Boolean(inMonth || date || days.length),
    partOfDay: said('part'),
    isByDate: unit === 'month' || unit === 'year',
    firstDayFrom(day) {
      while (!(inMonth?.fits ?? fits)(day)) day = addDays(day, 1)
      return day
    },
    ruleFrom: start =>
      `RRULE:FREQ=${frequencies[unit]}${inMonth?.rule ?? daysOfRule(unit, days, start)}${interval > 1 ? `;INTERVAL=${interval}` : ''}`,
  }
}

const dateElsewhere = new RegExp(
  `(?:\\b(?:on|by) (?:the )?(?<figure>3[01]|[12]?\\d)|(?:\\b(?:on|by) )?(?:\\bthe )?\\b(?<ordinal>${ordinal})(?: of the month)?)(?=\\s*$|[,|]| ?\\|| (?:at|on|to)\\b)`,
  'gi',
)

/** The "1st" in "every month pay rent on the 1st". Of two such dates neither is sure. */
function findDateElsewhere(text: string, { 0: { length }, index }: RegExpExecArray) {
  const rest = text.slice(0, index) + '|'.repeat(length) + text.slice(index + length)
  const [found, ...others] = rest.matchAll(dateElsewhere)
  const date = readOrdinal(found?.groups?.['figure'] ?? found?.groups?.['ordinal'] ?? '')
  return found && date && !others.length ? { index: found.index, text: found[0], date } : null
}

function readOrdinal(text: string): number | null {
  return parseInt(text) || ordinalWords.indexOf(text.toLowerCase()) + 1 || null
}

/** "Every day shampoo" and "Guardian Weekly" name something. */
function isDescription(text: string, { 0: words, index, groups }: RegExpExecArray): boolean {
  if (index === 0) return false
  const after = text.slice(index + words.length)
  if (groups?.['adverb']) return /^[A-Z][a-z]/.test(words)
  return /^(?:each|every) ?(?:day|week|month|year)$/i.test(words) && describes.test(after)
}

function readWeekdays(text: string): number[] {
  if (/^(?:on )?(?:week|work)day/.test(text)) return [1, 2, 3, 4, 5]
  if (/^(?:on )?weekend/.test(text)) return [6, 0]
  const names = text.match(new RegExp(weekday, 'g')) ?? []
  const days = [...new Set(names.map(name => dayCodes.indexOf(name.slice(0, 2).toUpperCase())))]
  const [first = 0, last = 0] = days
  if (!new RegExp(`^${weekday}${to}${weekday}$`).test(text)) return days
  return Array.from({ length: ((last - first + 7) % 7) + 1 }, (_, index) => (first + index) % 7)
}

/** "Every second Friday" is every other one, but "of the month" it is one of its four or five. */
function readDayOfMonth(text: string): { fits: (day: Date) => boolean; rule: string } | null {
  const [words = ''] = /month|first|1st|last/.test(text) ? (new RegExp(dayOfMonth).exec(text) ?? []) : []
  const [placeWord = '', name = ''] = words.split(' ')
  if (!name) return null
  const place = placeWord === 'last' ? -1 : parseInt(placeWord) || { first: 1, ...counts }[placeWord] || 1
  if (name === 'day') {
    const isLast = (day: Date) => !isSameMonth(day, addDays(day, 1))
    return { fits: day => (place < 0 ? isLast(day) : day.getDate() === place), rule: `;BYMONTHDAY=${place}` }
  }
  const [weekdayNumber = 0] = readWeekdays(name)
  const isPlace = (day: Date) =>
    place < 0 ? !isSameMonth(day, addDays(day, 7)) : Math.ceil(day.getDate() / 7) === place
  return {
    fits: day => day.getDay() === weekdayNumber && isPlace(day),
    rule: `;BYWEEKDAY=${place}${dayCodes[weekdayNumber]}`,
  }
}

/** Written as the date picker writes its choices, so that it knows them again. */
function daysOfRule(unit: Unit, days: number[], start: Date): string {
  if (unit === 'week') return `;BYDAY=${(days.length ? days : [start.getDay()]).map(day => dayCodes[day]).join(',')}`
  if (unit === 'month') return `;BYMONTHDAY=${start.getDate()}`
  if (unit === 'year') return `;BYMONTH=${start.getMonth() + 1};BYMONTHDAY=${start.getDate()}`
  return ''
}
