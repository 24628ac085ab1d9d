/** Latin, Greek and Cyrillic, whose letters have a plain one beneath their accent. */
const accented = /[\u00C0-\u024F\u0370-\u04FF\u1E00-\u1FFF]/g
/** Those that can't be taken apart are written here. */
const plainLetters = new Map(['łl', 'ŁL', 'øo', 'ØO', 'đd', 'ĐD', 'ıi'].map(([letter, plain]) => [letter!, plain!]))

/** In lower case and without accents: "cafe" finds "Café". In a composed text every letter keeps its place. */
export function foldLetters(text: string): string {
  return foldInPlace(text.normalize())
}

/** The same for a text in which every letter has to keep its place. Accents that stand apart from their letters stay. */
export function foldInPlace(text: string): string {
  return text.replace(accented, plainLetterOf).toLowerCase()
}

const doubleLetters: Record<string, string> = { ß: 'ss', œ: 'oe', æ: 'ae' }

/** Letters that some keyboards lack become the two typed for them. Only for comparing words: it moves what follows. */
export function spellOut(foldedText: string): string {
  return foldedText.replace(/[ßœæ]/g, letter => doubleLetters[letter]!)
}

/** As the piece of a word that was spelled out stands in a text. */
export function asWrittenIn(foldedText: string, piece: string): string {
  if (foldedText.includes(piece)) return piece
  const joined = Object.entries(doubleLetters).reduce((text, [letter, two]) => text.replaceAll(two, letter), piece)
  return foldedText.includes(joined) ? joined : piece
}

function plainLetterOf(letter: string): string {
  const known = plainLetters.get(letter)
  if (known) return known
  const plain = letter.normalize('NFD').charAt(0)
  plainLetters.set(letter, plain)
  return plain
}
