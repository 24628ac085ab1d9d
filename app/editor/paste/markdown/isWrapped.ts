/** Programs that wrap text make lines of this length at least, unless the next word is too long. */
const narrowest = 60
/** Longer lines were written by people who don't wrap them. */
const widest = 120

/** The signs of markdown by which a line ends where its author wants it to. */
const lineBreak = /(?: {2}|\\|<br *\/?>)$/
/** "a)", "(ii)", "3.", "[ ]", "•", "Owner:" or an address. */
const ownStart = /^(?:(?:\(?(?:[a-z]|[ivx]+|\d{1,3})[.)]|[[(][ x]?[\])]|•)\s|[\p{L}\w-]+:(?:\s|$|\/\/))/iu

/** Whether a program has broken a text between these lines, so that the second one goes on with the first. */
export function isWrapped(above: string, line: string): boolean {
  const [firstWord = ''] = line.split(/\s/, 1)
  const isFull = above.length <= widest && above.length + firstWord.length >= narrowest
  return isFull && !lineBreak.test(above) && !ownStart.test(line)
}
