import { foldLetters, spellOut } from './foldLetters'

/** A name as it is compared with what somebody types. Capitals, accents and spare blanks make no difference. */
export interface ComparedName {
  text: string
  /** Without signs, a blank before each: " 1 5 3" for "v1.5.3". */
  words: string
}

/** How well a name fits what was typed, from the best on. */
export const NameFit = {
  SAME: 5,
  SAME_WORDS: 4,
  BEGINNING: 3,
  BEGINNING_OF_WORD: 2,
  WORDS_IN_ORDER: 1,
  NONE: 0,
} as const
export type NameFit = (typeof NameFit)[keyof typeof NameFit]

const signs = /[^\p{L}\p{N}\p{M}]+/gu
const versionSign = / v(?=\d)/g

export function toComparedName(name: string): ComparedName {
  const text = spellOut(foldLetters(name)).replace(/\s+/g, ' ').trim()
  return { text, words: ` ${text.replace(signs, ' ').trim()}`.replace(versionSign, ' ').trimEnd() }
}

/** Those that fit what was typed, the best first. */
export function findByName<Item>(items: readonly Item[], nameOf: (item: Item) => string, typedText: string): Item[] {
  const typed = toComparedName(typedText)
  if (!typed.text) return [...items]
  const found = items.map(item => ({ item, fit: nameFit(toComparedName(nameOf(item)), typed) }))
  return found
    .filter(({ fit }) => fit > NameFit.NONE)
    .sort((a, b) => b.fit - a.fit)
    .map(({ item }) => item)
}

/** The one order in which names are offered: the same, then the same beginning, then the same words in their order. */
export function nameFit(name: ComparedName, typed: ComparedName): NameFit {
  if (!typed.text) return NameFit.NONE
  if (name.text === typed.text) return NameFit.SAME
  // Some names are nothing but signs.
  if (!typed.words) return name.text.startsWith(typed.text) ? NameFit.BEGINNING : NameFit.NONE
  if (name.words === typed.words) return NameFit.SAME_WORDS
  const place = name.words.indexOf(typed.words)
  if (place !== 0) return place > 0 ? NameFit.WORDS_IN_ORDER : NameFit.NONE
  return name.words[typed.words.length] === ' ' ? NameFit.BEGINNING : NameFit.BEGINNING_OF_WORD
}
