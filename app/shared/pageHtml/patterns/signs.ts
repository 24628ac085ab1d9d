/*
 * Signs within a line that stand around something: `$x^2$`, `==late==`, `*now*`. These rules hold for what is typed and
 * pasted. Files follow them for formulas and `==`; all other signs are read there as markdown has them.
 */

/** A letter or digit that makes a word longer. In scripts without blanks between words, letters just touch. */
const wordLetter = String.raw`(?!\p{sc=Han}|\p{sc=Hiragana}|\p{sc=Katakana}|\p{sc=Hangul}|\p{sc=Thai}|\p{sc=Lao}|\p{sc=Khmer}|\p{sc=Myanmar})[\p{L}\p{N}]`

/**
 * A formula. The dollars have to touch it, so that "$5 and $6" is none. Behind it stands no digit, and nothing that makes
 * a variable of it, as in "$HOME/bin:$PATH" or "${A}/${B}"; "$n$th" is one. `\$` belongs to the formula.
 */
export const formulaSource = String.raw`\$(?![\s$])((?:[^$\\]|\\[^])*)(?<![\s\\])\$(?![\d{]|(?<=[^\p{L}\p{N})\]}]\$)[\p{L}(])`

/** "$$x$$" at the start of a line that can hold no formula of its own below it, such as that of a list item. */
export const leadingFormulaSource = String.raw`\$\$(?!\s*\$)((?:[^$\\]|\\[^])+)\$\$`

export const markSigns = ['**', '__', '*', '_', '~~', '=='] as const

/** Names in programs, such as "__init__.py" and "__call__()", are no marked text. */
const noName = String.raw`(?!__[a-z]+__(?:\(|\.\p{L}))`

/** Marked text. The signs have to touch it, and no word goes on outside: "a == b" and "a==b" are none. */
export function markSource(sign: string): string {
  const [signs, one] = [sign, sign[0]!].map(text => text.replace(/[*]/g, '\\$&'))
  return `${noName}${signs}(?![\\s${one}])([^${one}\\n]*[^\\s${one}\\\\])${signs}(?!${one}|${wordLetter})`
}

const lettersBefore = new RegExp(`${wordLetter}$`, 'u')

/** Whether a word stands directly before, which "==" would cut. */
export function endsInWord(text: string): boolean {
  return lettersBefore.test(text)
}

export interface SignedText {
  index: number
  text: string
  inner: string
}

const typedFormula = new RegExp(String.raw`(?<![\\$])${formulaSource}`, 'gu')
const leadingFormula = new RegExp(`^${leadingFormulaSource}`, 'gu')

export function findFormulas(text: string): SignedText[] {
  const [leading] = findSigned(text, leadingFormula)
  const others = findSigned(text, typedFormula)
  return leading ? [{ ...leading, inner: leading.inner.trim() }, ...others] : others
}

/** While typing and pasting, markup begins where a word may. Behind an opened "`" there is none. */
export function findMarked(text: string, sign: string): SignedText[] {
  return findSigned(text, markPatterns.get(sign) ?? rememberPattern(sign))
}

const markPatterns = new Map<string, RegExp>()

function rememberPattern(sign: string): RegExp {
  const pattern = new RegExp(String.raw`(?<=^|\s|(?!${wordLetter})\p{L})${markSource(sign)}`, 'gu')
  markPatterns.set(sign, pattern)
  return pattern
}

function findSigned(text: string, pattern: RegExp): SignedText[] {
  const found: SignedText[] = []
  let last = 0
  let isCodeOpen = false
  for (const { 0: whole, 1: inner = '', index } of text.matchAll(pattern)) {
    if (text.slice(last, index).split('`').length % 2 === 0) isCodeOpen = !isCodeOpen
    last = index
    if (!isCodeOpen) found.push({ index, text: whole, inner })
  }
  return found
}
