import { isLeapYear } from 'date-fns'

/** A text as the parser of dates knows it, and where each part of it stands in the typed one. */
interface SpelledOut {
  text: string
  placeOf: (index: number, length: number) => { from: number; to: number }
}

type Groups = Partial<Record<string, string>>
type Spelling = [said: string, spell: (groups: Groups, now: Date) => string]

const month = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*\\.?'
const dayOfMonth = '[0-3]?\\d(?:st|nd|rd|th)?'
const dayWord = '(?:today|tonight|tomorrow|tmrw?|(?:sun|mon|tues?|wed(?:nes)?|thu(?:rs?)?|fri|sat(?:ur)?)(?:day)?)'
const namedDay = `\\b(?:${dayWord}|${month} ${dayOfMonth}|${dayOfMonth} (?:of )?${month}),? `
const hour = '(?:2[0-4]|1\\d|0?\\d)'
const time = `${hour}(?::[0-5]\\d)?(?: ?[ap]\\.?m)?`
const hourOfClock = '(?<hours>1[0-2]|[1-9])\\b'

const spellings: Spelling[] = [
  ['\\b(?:the )?day after tomorrow\\b', () => 'overmorrow'],
  ['\\bthis evening\\b', () => 'tonight'],
  ['\\bin a fortnight\\b', () => 'in 2 weeks'],
  ['\\bin (?:a|one) month\\b', () => 'in 1 month'],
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
    () => 'some',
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
    ({ hours, minutes = '', day = '', part }) => {
      const half = Number(hours) > 12 ? '' : part?.toLowerCase() === 'morning' ? 'am' : 'pm'
      return `${day.trimStart()} at ${hours}${minutes || ':00'}${half}`.trimStart()
    },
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
