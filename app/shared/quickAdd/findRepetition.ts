import { addDays } from 'date-fns'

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
const counts: Record<string, number> = { other: 2, two: 2, three: 3, four: 4, five: 5, six: 6 }

const weekday = '(?:sun|mon|tues?|wed(?:nes)?|thu(?:rs?)?|fri|sat(?:ur)?)(?:days?)?'
const weekdays = `(?:(?:weekday|workday|weekend)s?|${weekday}(?:(?:,? and |, ?)${weekday})*)\\b`
const ordinal = '(?:3[01]|[12]\\d|[1-9])(?:st|nd|rd|th)'
const count = `(?<count>[1-9]\\d{0,2}|${Object.keys(counts).join('|')})`
const period = `(?:every|each) (?:${count} )?(?:(?<days>${weekdays})|(?<unit>day|week|month|year)s?)`
/** In "the daily report" nothing repeats. */
const adverb = `(?<adverb>${Object.keys(adverbs).join('|')})(?=\\s*$| (?:at|on|from|starting)\\b)`
const detail = `(?: on (?:(?<onDays>${weekdays})|the (?<onDate>${ordinal})))?`
const pattern = new RegExp(
  `\\b(?:(?:${period}|${adverb})${detail}|every (?<date>${ordinal})(?= *$| at| of)(?: of the month)?)\\b`,
  'gi',
)

/** The last one of a text. */
export function findRepetition(text: string): Repetition | null {
  const match = [...text.matchAll(pattern)].at(-1)
  if (!match) return null

  const said = (name: string) => match.groups?.[name]?.toLowerCase() ?? ''
  const days = readWeekdays(said('days') || said('onDays'))
  const date = parseInt(said('date') || said('onDate')) || null
  const unit = days.length ? 'week' : date ? 'month' : (adverbs[said('adverb')] ?? (said('unit') as Unit))
  const interval = counts[said('count')] ?? Number(said('count') || 1)
  const fits = (day: Date) => (days.length ? days.includes(day.getDay()) : !date || day.getDate() === date)

  return {
    index: match.index,
    text: match[0],
    firstDayFrom(day) {
      while (!fits(day)) day = addDays(day, 1)
      return day
    },
    ruleFrom: start =>
      `RRULE:FREQ=${frequencies[unit]}${daysOfRule(unit, days, start)}${interval > 1 ? `;INTERVAL=${interval}` : ''}`,
  }
}

function readWeekdays(text: string): number[] {
  if (/^(?:week|work)day/.test(text)) return [1, 2, 3, 4, 5]
  if (text.startsWith('weekend')) return [6, 0]
  const names = text.match(new RegExp(weekday, 'g')) ?? []
  return [...new Set(names.map(name => dayCodes.indexOf(name.slice(0, 2).toUpperCase())))]
}

/** Written as the date picker writes its choices, so that it knows them again. */
function daysOfRule(unit: Unit, days: number[], start: Date): string {
  if (unit === 'week') return `;BYDAY=${(days.length ? days : [start.getDay()]).map(day => dayCodes[day]).join(',')}`
  if (unit === 'month') return `;BYMONTHDAY=${start.getDate()}`
  if (unit === 'year') return `;BYMONTH=${start.getMonth() + 1};BYMONTHDAY=${start.getDate()}`
  return ''
}
