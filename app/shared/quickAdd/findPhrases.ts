import type { Place, TimeWords } from './TimeWords'

/** Words of time that stand together. */
export interface Phrase extends Place {
  words: TimeWords[]
}

const joiningWords = /^,?\s*(?:(?:starting|beginning|from|on|at|by|of|in|the)\s+)*$/i
const until = /^(?: ?[-–] ?| (?:to|till|until|through) )$/i
/** Behind these words even "1/2" and "sun" are days. */
export const introduced = /\b(?:on|by|due|before) (?:the )?$/i

export const endOf = (place: Place) => place.index + place.text.length
export const namesDay = ({ words }: Phrase) => words.some(({ fits }) => fits)
export const namesHour = ({ words }: Phrase) => words.some(({ clocks }) => clocks)
export const repeats = ({ words }: Phrase) => words.some(({ every }) => every)

export function findPhrases(text: string, found: TimeWords[]): Phrase[] {
  const phrases: Phrase[] = []
  for (const words of found) {
    const phrase = phrases.at(-1)
    const last = phrase?.words.at(-1)
    const between = phrase ? text.slice(endOf(phrase), words.index) : '|'
    const isEnd = last?.fits && words.fits && until.test(between)
    const isJoined = joiningWords.test(between) && (words.needs !== 'hour before' || (phrase && namesHour(phrase)))
    if (phrase && (isEnd || isJoined)) {
      if (isEnd) last.ends = words.fits
      else phrase.words.push(words)
      phrase.text = text.slice(phrase.index, endOf(words))
    } else if (!words.needs?.endsWith('before')) {
      phrases.push({ index: words.index, text: words.text, words: [words] })
    }
  }
  return phrases
}
