import { addDays, isSameMonth } from 'date-fns'

/** Words like "every other Monday". */
export interface Repetition {
  index: number
  text: string
  /** The first day of the repetition that is not before the given one. */
  firstDayFrom(day: Date): Date
  /** "Every month" means the day of the month on which it begins. */
  ruleFrom(start: Date): string
}

const dayCodes = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA']
const frequencies = { day: 'DAILY', week: 'WEEKLY', month: 'MONTHLY', year: 'YEARLY' }
type Unit = keyof typeof frequencies
const adverbs: Record<string, Unit> = { daily: 'day', weekly: 'week', monthly: 'month', yearly: 'year' }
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
const weekdays = `(?:(?:weekday|workday|weekend)s?|${weekday}(?:(?:,? and |, ?)${weekday})*)\\b`
const ordinal = '(?:3[01]|[12]\\d|[1-9])(?:st|nd|rd|th)'
const count = `(?<count>[1-9]\\d{0,2}(?:nd|rd|th)?|${Object.keys(counts).join('|')})`
const period = `(?:every|each) (?:${count} )?(?:(?<days>${weekdays})|(?<unit>day|week|month|year)s?)`
/** In "the daily report" nothing repeats. */
const adverb = `(?<adverb>${Object.keys(adverbs).join('|')})(?=\\s*$| (?:at|on|from|starting)\\b)`
const dayOfMonth = `(?:first|second|third|fourth|[1-4](?:st|nd|rd|th)|last) (?:day|${weekday})\\b`
const detail = `(?: on (?:(?<onDays>${weekdays})|the (?:${dayOfMonth}|(?<onDate>${ordinal}))))?`
const month = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*'
const pattern = new RegExp(
  `\\b(?:${[
    `(?:every|each) ${dayOfMonth} of (?:the|every|each) month`,
    `(?:the )?${dayOfMonth} of (?:every|each) month`,
    `(?:every|each) (?:first|1st|last) ${weekday}`,
    // The date itself is read with all others.
    `(?<yearly>every|each)(?= (?:${month} \\d|\\d{1,2}(?:st|nd|rd|th)? (?:of )?${month}\\b))`,
    '(?<daily>every|each)(?= (?:morning|afternoon|evening|night) at \\d)',
    `(?:${period}|${adverb})${detail}`,
    `(?:on )?(?<plural>(?:sun|mon|tues|wednes|thurs|fri|satur)days)(?=\\s*$| (?:at|from|starting)\\b)`,
    `every (?<date>${ordinal})(?= *$| at| of)(?: of the month)?`,
  ].join('|')})\\b`,
  'gi',
)

/** The last one of a text. */
export function findRepetition(text: string): Repetition | null {
  const match = [...text.matchAll(pattern)].at(-1)
  if (!match) return null

  const said = (name: string) => match.groups?.[name]?.toLowerCase() ?? ''
  const inMonth = readDayOfMonth(match[0].toLowerCase())
  const days = readWeekdays(said('days') || said('onDays') || said('plural'))
  const date = parseInt(said('date') || said('onDate')) || null
  const named = adverbs[said('adverb')] ?? (said('unit') as Unit | '')
  const unit = inMonth || date ? 'month' : days.length ? 'week' : named || (said('yearly') ? 'year' : 'day')
  const interval = counts[said('count')] ?? parseInt(said('count') || '1')
  const fits = (day: Date) => (days.length ? days.includes(day.getDay()) : !date || day.getDate() === date)

  return {
    index: match.index,
    text: match[0],
    firstDayFrom(day) {
      while (!(inMonth?.fits ?? fits)(day)) day = addDays(day, 1)
      return day
    },
    ruleFrom: start =>
      `RRULE:FREQ=${frequencies[unit]}${inMonth?.rule ?? daysOfRule(unit, days, start)}${interval > 1 ? `;INTERVAL=${interval}` : ''}`,
  }
}

function readWeekdays(text: string): number[] {
  if (/^(?:week|work)day/.test(text)) return [1, 2, 3, 4, 5]
  if (text.startsWith('weekend')) return [6, 0]
  const names = text.match(new RegExp(weekday, 'g')) ?? []
  return [...new Set(names.map(name => dayCodes.indexOf(name.slice(0, 2).toUpperCase())))]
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
