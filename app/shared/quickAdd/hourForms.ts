import { addMinutes } from 'date-fns'
import { HALF_DAY, HOUR } from './possibleHours'
import { onDay } from './dayForms'
import { count, readCount, words } from './readCount'
import type { QuickaddOptions } from './QuickAddResult'
import type { Clock, Form, Meaning, Said } from './TimeWords'

const to = '(?: ?[-–] ?| (?:to|till|until) )'
const hour = '(?:2[0-3]|1\\d|0?\\d)'
const spoken = `(?:${words.numbers})`
const partOfHour = '(?:half|quarter|five|ten|twenty)'
const clock = `(?:${[
  // In "18:00 am Bahnhof" and "Tisch für 4 am 12.1.", which are German, "am" belongs to what follows.
  `(?!(?:1[3-9]|2\\d)\\S* ?a|\\d+ am \\d+\\.\\d+\\.)(?:${hour}(?:[:.][0-5]\\d)?|${spoken}) ?(?:[ap]\\.?m\\b\\.?|o['’]?clock)`,
  `${hour}:[0-5]\\dh?`,
  // "2h" is a length.
  '(?:[01]\\d|2[0-3])h(?:[0-5]\\d)?',
  '(?:[01]\\d|2[0-3])[0-5][05]',
  'noon|midday|midnight',
  `(?:(?:a )?${partOfHour} (?:past|to) |half )?(?:${hour}|${spoken})(?:\\.[0-5]\\d| thirty)?`,
].join('|')})`
/** Whatever stands before it, this is an hour. */
const exactClock = new RegExp(`[ap]\\.?m\\b|clock|\\d[:h]|noon|mid|${partOfHour} (?:past|to) `, 'i')
const duration = `(?:half an|${count}(?:[.,]5)?(?: and a half)?) ?(?<unit>m|min(?:ute)?s?|h|h(?:ou)?rs?)(?: and a half)?`

export const hourForms: Form[] = [
  [`in ${duration}`, readDistance],
  [`for ${duration}`, said => ({ lasts: readDuration(said), needs: 'hour before' })],
  [`(?<lead>at (?:about )?|@ ?)?(?:around )?(?<from>${clock})`, readHours],
  [`(?<lead>from |at )?(?<from>${clock})${to}(?<to>${clock})`, readHours],
  [`(?<lead>between )(?<from>${clock}) and (?<to>${clock})`, readHours],
  // "Friday 10 eggs" names eggs.
  [
    `(?:(?<from>${hour})${to}(?<to>${hour})|(?<clock>1\\d|2[0-3]|[1-9]|0\\d[0-5]\\d))(?=[.!)]*\\s*$|,? (?:with|at|in|for) )`,
    readBareHours,
  ],
]

function readDuration({ text = '', count, unit = '' }: Said): number {
  const length = (count ? readCount(count) : 0) + (/half|[.,]5/i.test(text) ? 0.5 : 0)
  return /^h/i.test(unit) ? length * HOUR : length
}

/** "In an hour and a half" is a clock of its day. */
function readDistance(said: Said, now: Date): Meaning {
  const moment = addMinutes(now, readDuration(said))
  return { ...onDay(moment), clocks: [{ minutes: moment.getHours() * HOUR + moment.getMinutes(), isOpen: false }] }
}

function readHours(
  { lead, from = '', to }: Said,
  _: Date,
  { pm_bias, date_format }: QuickaddOptions,
): Meaning | undefined {
  // "Soak beans 12h". Where the day comes first, "cinéma 20h" is written more often.
  if (!lead && !to && date_format === 'US' && /^\d+h$/i.test(from)) return undefined
  const said = to ? [from, to] : [from]
  const clocks = readClocks(said)
  // "9.30" can be an amount, but not behind "at".
  const hasPoint = said.some(text => /\d\.\d/.test(text))
  const isExact = (lead && hasPoint) || said.some(text => exactClock.test(text))
  const isSpan = to && said.every(text => /^\d\d\W?\d\d$/.test(text))
  if (!lead && !isExact && !isSpan) return hasPoint ? { clocks, needs: 'day before' } : undefined

  // "John 3:16", "thermostat at 21" and "between 2 and 4" can be anything.
  const isRound = !/:\d[^05]/.test(from) || /[ap]\.?m/i.test(from)
  const isOnClock = isExact || clocks[0]!.minutes <= HALF_DAY || !pm_bias
  const isClear = to ? isExact || lead === 'from ' : lead ? isOnClock : isRound
  return { clocks, ...(isClear ? {} : { needs: 'day' }) }
}

/** With a clock of twelve hours, "friday 18" is none. */
function readBareHours({ from, to, clock }: Said, _: Date, { pm_bias }: QuickaddOptions): Meaning | undefined {
  if (clock && clock.length < 3 && parseInt(clock) > 12 && pm_bias) return undefined
  return { clocks: readClocks(clock ? [clock] : [from!, to!]), needs: 'day before' }
}

/** Whoever writes "7-19:30" has a clock of 24 hours. */
function readClocks(said: string[]): Clock[] {
  const isOfTwelveHours = !said.some(text => /^(?:0|1[3-9]|2\d)/.test(text))
  return said.map(readClock).map(({ minutes, isOpen }) => ({ minutes, isOpen: isOpen && isOfTwelveHours }))
}

/** Midnight is the one that follows. */
const middles: Record<string, number> = { noon: HALF_DAY, midday: HALF_DAY, midnight: 2 * HALF_DAY }
const minutesOf: Record<string, number> = { five: 5, ten: 10, quarter: 15, twenty: 20, half: 30, thirty: 30 }

function readClock(text: string): Clock {
  const middle = middles[text.toLowerCase()]
  if (middle) return { minutes: middle, isOpen: false }
  const [, part = '', name = '', minutes = '0', half = ''] =
    /^(?:a )?((?:\w+ (?:past|to)|half) )?(\d\d?|[a-z]+)[:.h ]?(\d\d|thirty)?h? ?([ap])?/.exec(text.toLowerCase()) ?? []
  const [shift = '', side] = part.split(' ')
  const hours = readCount(name)
  const ofHour = (minutesOf[minutes] ?? Number(minutes)) + (minutesOf[shift] ?? 0) * (side === 'to' ? -1 : 1)
  return {
    minutes: (half ? (hours % 12) + (half === 'p' ? 12 : 0) : hours) * HOUR + ofHour,
    isOpen: !half && hours <= 12,
  }
}
