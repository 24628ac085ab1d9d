import { endOf, introduced, namesDay, namesHour, repeats, type Phrase } from './findPhrases'

/** "Until friday" is only an end, and "after friday" a beginning. */
const limitBefore = /\b(?:after|till|until) (?:the )?$/i
/** "Move it to friday" is done before, and "photos from friday" after it. */
const otherTime = /\b(?:a|about|any|except|from|not|of|past|re:?|regarding|since|(?<!later )than|to|vom) (?:the )?$/i
/** "Move lunch from friday to monday" and "raise it from 3 to 5" name no span. */
const change = /\b(?:change|cut|decrease|increase|lower|move|postpone|push|raise|reduce|reschedule|shift|swap)d?\b/i
/** "Every day except sunday" and "every week until may" say more than a rule can hold that is typed here. */
const limit = /\b(?:except|excluding|but|last|until|till|for (?:\S+ )*(?:day|week|month|year|time)s?)\b/i
/** "At 5 or 6" and "6 or 7 April" are not settled, and "at 9, 12 and 3" is more than one hour. */
const choice = /^(?:, \d\d?)*,? (?:or|and|&) (?:(?:at|on|the) )*(?:\d|wed|sat|sun|morning|afternoon|evening|night)/i
const choiceBefore = /\d(?:st|nd|rd|th)? (?:or|and|&) $/i
/** "Kita von 8 bis 15:30" and "garderie de 8h à 17h" only end then. But "réunion 1h à 14h" begins. */
const beginningBefore =
  /\b(?:\d\d?(?!\d)\S{0,4} (?:bis|tot|til|do|до|und|et)|(?:(?:de|das|dalle) \d+|(?:[4-9]|\d\d)h\d*) (?:à|às|alle|[-–])) $/i
/** "3pm ET" is another hour here. */
const timeZone = /^ (?:UTC|GMT|[A-Z]{1,3}T)\b/

/** Behind a date a sentence goes on like this. */
const goesOn =
  /^\s*(?:$|[,.;:!?()+|–—…/#@-]|(?:a|about|after|and|around|as|at|because|before|between|by|for|from|her|his|i(?!')|if|in|into|it|my|near|on|once|or|our|over|please|so|that|the|their|then|to|until|unless|via|when|while|with|without|your)\b)/i
const beginning = /(?:^|[.:;!?(–—]|\s-)\s*(?:(?:on|by|at|in) )?$/i
const determiner = /\b(?:the|an?|this|my|our|your|his|her|their) $/i

/** "Where we sat", "plants that need sun", "sat or sun". */
const otherSense =
  /\bwhere\b|\b(?:i|we|you|he|she|they|who|and|or|direct|full|in|into|more|much|needs?|newly|no|some) $/i

/** As in "flour 3/4" and "shelf 11 1/8", or the month until which a card is valid. */
const amount = /(?<![\w/])(?:1\/[2-4]|2\/3|3\/4|24\/7|0\d\/[2-9]\d|(?<= \d\d? )1?[13579]\/(?:8|16))$/

export const isAmount = (text: string, phrase: Phrase) => amount.test(text.slice(0, endOf(phrase)))

/** Whether it is only "12/18" or "sun", which can be anything. */
export function isBare(text: string, { index, words }: Phrase): boolean {
  return words.length === 1 && words[0]!.needs === 'company' && !introduced.test(text.slice(0, index))
}

/**
 * "12/18" and "sun" are days beside other words of time, and at the end of a line. Where another place tells an hour, "sun"
 * is one, too, and "12/18" is not.
 */
export function hasCompany(text: string, phrase: Phrase, phrases: Phrase[]): boolean {
  if (!isBare(text, phrase)) return true
  const before = text.slice(0, phrase.index)
  if (determiner.test(before) || !tellsTime(text, phrase)) return false
  const isLast = /\S $/.test(before) && !/[\p{L}\p{N}]/u.test(text.slice(endOf(phrase)).replace(/#\S+/g, ''))
  const { comes } = phrase.words[0]!
  if (comes === 'year') {
    return isLast && !isAmount(text, phrase) && phrases.every(other => other === phrase || !tellsTime(text, other))
  }
  if (comes !== 'week') return false
  return phrases.some(namesHour) || (isLast && /[a-z]/.test(phrase.text) && !otherSense.test(before))
}

/** Whether the words say when something takes place. */
export function isMeant(text: string, phrase: Phrase): boolean {
  return !limitBefore.test(text.slice(0, phrase.index)) && tellsTime(text, phrase)
}

/** The same, be it only until when. "Fix friday report" only tells which report. */
export function tellsTime(text: string, phrase: Phrase): boolean {
  const [before, after] = [text.slice(0, phrase.index), text.slice(endOf(phrase))]
  if (!phrase.words.some(({ ends }) => ends) && otherTime.test(before)) return false
  if ((/^from /i.test(phrase.text) || / from $/i.test(before)) && change.test(before)) return false
  return goesOn.test(after) || standsAlone(phrase, before, after)
}

/** Whether more is said than one date or rule can hold. */
export function isUnsettled(text: string, phrase: Phrase): boolean {
  const [before, after] = [text.slice(0, phrase.index), text.slice(endOf(phrase))]
  if (choiceBefore.test(before) || choice.test(after)) return true
  if (namesHour(phrase) && beginningBefore.test(before)) return true
  // "Cabin 12/20 thru 12/27" and "Urlaub 20.12. bis 27.12.".
  if (/^\d/.test(phrase.text) && isBare(text, phrase) && /\d[./]\d/.test(before)) return true
  return (repeats(phrase) && limit.test(after)) || (namesHour(phrase) && timeZone.test(after))
}

/** Before any other word, "friday fish" only describes that, unless the line begins so or an "on" stands before it. */
function standsAlone(phrase: Phrase, before: string, after: string): boolean {
  const { text, words } = phrase
  const isIntroduced = introduced.test(before)
  if (!isIntroduced && (determiner.test(before) || /^the (?!day)/i.test(text))) return false
  if (namesDay(phrase) && (namesHour(phrase) || /^ \d/.test(after))) return true
  // "Soccer sat Lincoln Park 9am".
  if (words.every(({ needs, comes }) => needs === 'company' && comes === 'week') && /^ \p{Lu}/u.test(after)) return true
  // A day with its month is a date. But "3/4 cup" is an amount, and "Jan 5 photos" may be five of them.
  if (words.some(({ comes }) => comes === 'year' || comes === 'once'))
    return /[a-z]{3}|^\d{4}/i.test(text) && !(/[a-z]\.? \d+$/i.test(text) && /^ [a-z]+s\b/.test(after))
  // "On the 5th floor".
  if (!beginning.test(before) && (!isIntroduced || words.every(({ comes }) => comes === 'month'))) return false
  const isWeekday = words.every(({ comes }) => comes === 'week')
  return repeats(phrase) || ((isWeekday || /\d|^at /i.test(text)) && /^ [a-z]/.test(after))
}
