/** The most frequent words of English; about half of any text. */
const common = `the of and to a in is that it for on with as was at by be this from or have an not are but they we you
which one all were there been their has more will if about when what so up out can time into than them some could new
work first also after year people way day make over our these think back use how well even want because any give most
meeting project plan call review idea team week note next garden letter window river morning paper house summer market`
const beginnings = 'b br c ch cl d dr f fl g gr h j k l m n p pl pr qu r s sh sp st t th tr v w'.split(' ')
const vowels = 'a e i o u a e i o ea ou ai'.split(' ')
const endings = ['', '', '', 'n', 'r', 's', 't', 'l', 'ed', 'ing', 'er', 'ly', 'tion', 'ment', 'st', 'nd']
/** As in ten years of notes, names and slips included. */
const VOCABULARY = 60_000

/** The same numbers between 0 and 1 for the same seed. */
export function seededRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

function inventWords(): string[] {
  const random = seededRandom(1)
  const oneOf = (choices: string[]) => choices[Math.floor(random() * choices.length)]!
  const words = new Set(common.split(/\s+/))
  while (words.size < VOCABULARY) {
    // The rarer, the longer.
    const length = 1 + Math.floor(random() * (words.size < 2000 ? 2 : 3))
    words.add(Array.from({ length }, () => oneOf(beginnings) + oneOf(vowels)).join('') + oneOf(endings))
  }
  return [...words]
}

/** The most frequent first. */
export const vocabulary: readonly string[] = inventWords()

/** Words as frequent as in a natural text: the second half as often as the first, the third a third, and so on. */
export function prose(random: () => number, length: number): string {
  return Array.from({ length }, () => vocabulary[Math.floor(VOCABULARY ** random()) - 1]).join(' ')
}
