import type { DatePhrase } from './findDatePhrases'

/** What is more often something else, whatever stands around it. */
const ordinaryWords =
  /^(?:sun|sat|wed|now|the day|(?:the )?week(?:day|end)?|(?:from )?yesterday|(?:for|past) .*|last (?!\w+ (?:of|in) ).*|\d\d-\d\d-\d\d|.* (?:ago|before|earlier)|.*\bsec(?:ond)?s?|\d+ to \d+|from 1 to 10+|24\/7|\d0s)$/i
const length =
  /^(?:the|[\d.]+|an?|half(?: an?)?|one|two|three|four|five|six|(?:a )?(?:few|couple of)) ?(?:h(?:(?:ou)?rs?)?|m(?:in(?:ute)?s?)?|d(?:ays?)?|w(?:eeks?)?|months?|y(?:ears?)?)$/i

/** Behind a date a sentence goes on like this. Before any other word it describes that one, as in "friday fish". */
const goesOn =
  /^\s*(?:$|[,.;:!?()&+|–—…/#@\d-]|(?:a|about|after|and|around|as|at|because|before|between|by|for|from|her|his|i(?!')|if|in|into|it|me|my|near|on|once|or|our|over|please|so|that|the|their|then|to|until|unless|via|when|while|with|without|your)\b)/i
const beginning = /(?:^|[.:;!?(–—]|\s-)\s*(?:(?:on|by|at|in|this|next) )?$/i
const introduced = /\b(?:on|by|due|before) (?:the )?$/i

/** "At 5 or 6" is not settled, and "at 9, 12 and 3" is more than one hour. */
const choice = /^(?:,? or (?:at |on )?\d|(?:, ?\d\d?)*,? (?:and|&) \d\d?(?: ?[ap]m)?\s*$)/i
/** Before a day these words tell what something is about; "about 5" is an hour. */
const topic = /\b(?:about|regarding|re:?|of|after) $/i
/** "A week from friday" and "4th friday" are other days, "until friday" is only an end, "move it to friday" done before. */
const otherDay =
  /\b(?:(?:day|week|month)s? (?:from|after|before)|until|till|since|to|\d(?:st|nd|rd|th)|(?<!later )than) $/i
/** "Is tomorrow fine?" */
const question = /^(?:is|does|will) $/i

const isNamed =
  /\b(?:called|named|titled|spell|translate|rename|black|good|ash|cyber|easter|palm|manic|ruby|tgi|high|dr\.?|mrs?\.?|ms\.?) $/i
/** What is read, watched or played has a name, and that can hold a date. */
const work =
  /(?:[Rr]ead|[Ww]atch|[Pp]lay|[Ss]ing|[Ll]earn|[Ss]tudy|[Mm]emori[sz]e|[Ll]isten to)(?: [A-Z]\S*| (?:the|a|and|of|in|to|from))* $/
/** "Today Show", "Saturday Night Fever". */
const restOfName = /^ (?:show|never|(?:night )?(?:fever|lights|live)|blues|times)\b/i
const measure = /\b(?:thermostat|oven|heating|volume|shares?|stocks?|price|margin|offset|speed)\b[^,;]* $/i
/** Figures that look like a time, and the words before them that say otherwise: "bake at 350", "move it from 3 to 5". */
const figures: [text: RegExp, before: RegExp][] = [
  [/^(?:at )?[\d.:]+(?: at night)?$/, measure],
  [/^at \d{3,4}$/i, /\b(?:bake|roast|cook|(?:pre)?heat|sell|buy|bid|offer|cap|limit)\b/i],
  [/^1:\d\d$/, /\b(?:scale|model|ratio|mix|dilute|odds)\b/i],
  [
    /^from \d+ to \d+$/i,
    /\b(?:change|increase|raise|reduce|lower|decrease|bump|upgrade|cut|renumber|pages?|chapters?|rows?|lines?)\b/i,
  ],
  [/^\d+ to \d+ /i, /\b(?:pages?|chapters?|rows?|lines?) $/i],
  [/^from .+ to /i, /\b(?:move|reschedule|postpone|change|swap)d?\b/i],
]
/** "Run 10 km in 50 minutes" says how fast. */
const amountBefore = /\b\d+(?:[.,]\d+)? ?[a-z][^,;:]* $/i
const wordOfDay = /^(?:today|tomorrow|tonight)\b/i

/** Enter takes the words of a date away, so a fraction, an amount or a word inside a name must be none. */
export function isDateMeant(text: string, phrase: DatePhrase): boolean {
  return mayBeDate(text, phrase) && standsAlone(...around(text, phrase))
}

/** Whether it is a date at all. In "friday fish" it is, but describes the fish. */
export function mayBeDate(text: string, phrase: DatePhrase): boolean {
  const [before, , after] = around(text, phrase)
  return (
    !isOrdinary(phrase) &&
    !isAmount(before, phrase) &&
    !isPartOfName(before, phrase, after) &&
    !isMeasure(before, phrase)
  )
}

const weekday = '(?:mon|tues?|wed(?:nes)?|thu(?:rs?)?|fri|sat(?:ur)?|sun(?=days?))(?:days?)?'
const month = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*'
const dayWords = new RegExp(
  `\\b(?:\\d{1,2}(?:st|nd|rd|th)|${weekday}|(?:in|by|until|next|this|early|late|mid) ${month}|the (?:first|last)` +
    '|(?:this|next|every|each) (?:morning|afternoon|evening|night|week(?:end)?|month|year)|christmas|easter|new year)\\b' +
    '|(?:^|\\s)\\d{1,2}\\.\\d{1,2}\\.',
  'i',
)

/** Whether something in the text looks like a day, even if it is none that can be read. */
export function mayNameDay(text: string): boolean {
  return dayWords.test(text)
}

function around(text: string, phrase: DatePhrase): [before: string, phrase: DatePhrase, after: string] {
  return [text.slice(0, phrase.index), phrase, text.slice(phrase.index + phrase.text.length)]
}

export function isOrdinary({ text }: DatePhrase): boolean {
  return ordinaryWords.test(text) || length.test(text)
}

/** "15.3." has a point behind its month. */
function isAmount(before: string, { text }: DatePhrase): boolean {
  if (introduced.test(before)) return false
  const [, count, parts] = /^(\d{1,2})\/(\d{1,2})$/.exec(text) ?? []
  return (Number(count) <= 12 && Number(parts) <= 12) || (/^[\d\s.-]{1,5}$/.test(text) && !/^\d+\.\d+\.$/.test(text))
}

function isPartOfName(before: string, { text }: DatePhrase, after: string): boolean {
  // "Noon tea", "midnight blue", "1 pm me the link".
  if (/^(?:noon|midnight)$/i.test(text) && !/\bat $/i.test(before) && /^ \w/.test(after)) return true
  if (/\dam$|\d ?pm$/i.test(text) && /^ (?:me|him|her|them|us)\b/i.test(after)) return true
  if (/^[A-Z][a-z]+$/.test(text) && before && /^ & [A-Z]/.test(after)) return true
  if (/[\w/.#-]$|["“‘«]$|(?:^|\s)'$/.test(before) || /^(?:['’]s\b|[-.]\w|["”»])/.test(after)) return true
  if (isNamed.test(before) || restOfName.test(after)) return true
  const isWeekday = /^[a-z]+day\b/i.test(text) && !wordOfDay.test(text)
  if (work.test(before) && /[A-Z]|^\d+[:/]/.test(text) && (!isWeekday || before.includes(text))) return true
  // Inside a sentence only a name writes "Tomorrow" with a capital letter.
  return wordOfDay.test(text) && /^[A-Z][a-z]+$/.test(text) && /(?:^| )[a-z]/.test(before)
}

function isMeasure(before: string, { text }: DatePhrase): boolean {
  if (/^in .*(?:min(?:ute)?|h(?:ou)?r)s?$/i.test(text) && amountBefore.test(before)) return true
  const said = /\bfrom $/i.test(before) ? `from ${text}` : text
  return figures.some(([figure, words]) => figure.test(said) && words.test(before))
}

function standsAlone(before: string, { text, namesDay, isTimed }: DatePhrase, after: string): boolean {
  if (otherDay.test(before) || question.test(before) || choice.test(after) || (!isTimed && topic.test(before)))
    return false
  if (goesOn.test(after)) return true
  if (beginning.test(before) && (!/^ [A-Z]/.test(after) || /\d$/.test(text))) return true
  if (namesDay && (introduced.test(before) || (isTimed && /at |:\d|[ap]\.?m/i.test(text)))) return true
  return /^[a-z]/.test(text) && wordOfDay.test(text) && !/\b(?:the|an?|this) $/i.test(before)
}
