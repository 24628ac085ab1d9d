import { foldLetters, spellOut } from '@/shared/names/foldLetters'

/**
 * Characters of Chinese, Japanese, Thai and their neighbours, which put no blanks between words. Such a run is indexed
 * by its pairs of characters.
 */
const unspaced =
  '[\\u0E00-\\u0EFF\\u1000-\\u109F\\u1780-\\u17FF\\u3005\\u3041-\\u30FA\\u30FC-\\u30FF\\uFF66-\\uFF9F\\p{Unified_Ideograph}]'
const unspacedCharacter = new RegExp(unspaced, 'u')
const unspacedRuns = new RegExp(`(${unspaced}+)`, 'u')
/** Signs of markdown within such a run, where a part of it is emphasised. */
const marksInRuns = new RegExp(`(?<=${unspaced})[*~=\`]+(?=${unspaced})`, 'gu')
/** A word, or an emoji. Marks count only behind a letter: many an emoji ends with one that cannot be seen. */
const word = /[\p{L}\p{N}][\p{L}\p{N}\p{M}]*|\p{Extended_Pictographic}|\p{RI}{2}/gu
/** A part of a word is emphasised or set lower: "**S**pecific", "H~2~O", "H<sub>2</sub>O". */
const markWithin = /[\p{L}\p{N}](?:[*~=`]|<\/?(?:su[bp]|u|b|i|em|strong|s|del|mark)>)+[\p{L}\p{N}]/u
const markTags = /<\/?[a-z]+>/g
const markedPart = /(\*{1,3}|~~?|==|`)([^*~=`]+)\1/g
/** Nobody types longer words. What is longer is an encoded file or a key, and is cut. */
const LONGEST_WORD = 64

/** "v1" of "v1.5.3", which is also looked for as "1.5.3". */
const versionWord = /^v\d/

/** The words under which a text is found, in lower case and without accents. */
export function splitWords(text: string): string[] {
  const words = split(text + withWholeWords(text), run => [...pairsOf(run), run.at(-1)!])
  const versions = words.filter(each => versionWord.test(each)).map(each => each.slice(1))
  return versions.length > 0 ? words.concat(versions) : words
}

/**
 * Repeats words of which a part is emphasised, without the signs: "**S**pecific" is found as "specific". The parts are
 * found as well, since in code the same signs stand between words.
 */
function withWholeWords(text: string): string {
  if (!markWithin.test(text)) return ''
  const marked = text.split(/\s+/).filter(piece => markWithin.test(piece))
  return marked.map(piece => ` ${piece.replace(markTags, '').replace(markedPart, '$2')}`).join('')
}

/**
 * The words of a query. In a run without blanks, a single character is looked for as the beginning of a pair, or as the
 * last character of a run.
 */
export function splitQuery(query: string): string[] {
  return [...new Set(split(query, run => (run.length === 1 ? run : pairsOf(run))))]
}

function split(text: string, splitRun: (characters: string[]) => string[]): string[] {
  const isUnspaced = unspacedCharacter.test(text)
  const folded = foldLetters(isUnspaced ? text.replace(marksInRuns, '') : text)
  const words: string[] = spellOut(folded).match(word) ?? []
  const parted = isUnspaced ? words.flatMap(each => partAtScripts(each, splitRun)) : words
  return parted.map(each => (each.length > LONGEST_WORD ? each.slice(0, LONGEST_WORD) : each))
}

function partAtScripts(text: string, splitRun: (characters: string[]) => string[]): string[] {
  return text.split(unspacedRuns).flatMap((part, position) => (position % 2 === 1 ? splitRun([...part]) : part || []))
}

function pairsOf(characters: string[]): string[] {
  return characters.slice(1).map((character, position) => characters[position] + character)
}
