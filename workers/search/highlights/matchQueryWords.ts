import { minBy } from 'lodash-es'
import { editDistance } from '../indexes/editDistance'
import { asWrittenIn, foldLetters, spellOut } from '@/shared/names/foldLetters'
import { splitQuery } from '../indexes/splitWords'

export interface QueryWordMatch {
  word: string
  /** What stands in the text at `position`. It may be spelled differently from the word. */
  term: string
  /** -1 when it is not there. */
  position: number
}

const wordCharacter = /[\p{L}\p{N}]/u
/** Signs around a word, such as quotation marks and commas. The "#" of a label stays. */
const marksAround = /^(?:(?!#)[\p{P}\p{Sm}])+|(?<![\p{P}\p{Sm}])[\p{P}\p{Sm}]+$/gu

/**
 * Finds the word of the query for which each term of the index was found, and its position. In the order of the text.
 */
export function matchQueryWords(text: string, query: string, terms: string[], prefix: string): QueryWordMatch[] {
  const lowerText = foldLetters(text)
  const matches: QueryWordMatch[] = []
  for (const term of terms) {
    const typed = closestQueryWord(query, term, prefix)
    const word = typed && asWrittenIn(lowerText, typed)
    if (!word || matches.some(match => match.word === word)) continue
    matches.push({ word, ...locate(lowerText, word, asWrittenIn(lowerText, prefix + term)) })
  }
  return matches.sort((first, second) => first.position - second.position)
}

/**
 * The last word with which the term begins. Without one, the first word that holds the term, or else the one that
 * differs least from it.
 */
export function closestQueryWord(query: string, term: string, prefix: string): string | undefined {
  const words = spellOut(foldLetters(query))
    .split(/\s+/)
    .flatMap(word => word.replace(marksAround, '') || [])
  return (
    words.findLast(word => term.startsWith(word)) ??
    words.find(word => word.includes(term)) ??
    minBy(words, word => editDistance(word, prefix + term))
  )
}

/**
 * The first position at which a word begins with the piece, so that "art" is not marked in "start". If there is none,
 * the first position at all.
 */
export function positionOf(lowerText: string, piece: string): number {
  const first = lowerText.indexOf(piece)
  for (let position = first; position !== -1; position = lowerText.indexOf(piece, position + 1)) {
    if (!wordCharacter.test(lowerText.charAt(position - 1))) return position
  }
  return first
}

/** A word that the index splits, such as "e-mail" or any in Japanese, is best marked where it stands whole. */
function locate(lowerText: string, word: string, term: string): Omit<QueryWordMatch, 'word'> {
  const whole = splitQuery(word).length > 1 ? positionOf(lowerText, word) : -1
  return whole === -1 ? { term, position: positionOf(lowerText, term) } : { term: word, position: whole }
}
