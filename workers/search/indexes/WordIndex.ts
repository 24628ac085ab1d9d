import { detached } from '@/shared/detached'
import { editDistance } from './editDistance'
import { splitWords } from './splitWords'

/**
 * The matches of one word of a query in one field, by document number: the score, and the indexed word that fits best.
 */
export interface WordMatches {
  scores: Float32Array
  termOf: (number: number) => string | undefined
}

/** A posting is one small integer: the slot of a text, and in its lowest bits how often the word stands there. */
const COUNT_BITS = 4
const HIGHEST_COUNT = 2 ** COUNT_BITS - 1
/** The same word counts 1. These are for words that only begin like it, or are spelled a little differently. */
const weights = { prefix: 0.8, fuzzy: 0.6 }
/** The usual constants of BM25+. */
const bm25 = { k: 1.2, b: 0.7, d: 0.5 }
const NOBODY = 0

/**
 * Finds records by the words of one of their fields.
 *
 * A general index keeps a map for every word and makes an object for every match. With ten thousand pages that takes
 * several times the memory of these plain lists, and each search takes longer than the pause between two keys.
 */
export class WordIndex {
  private readonly slots = new Map<number, number>()
  /**
   * The document number of each slot. Every text gets a new slot. When it is replaced or deleted, its slot belongs to
   * nobody, and the postings that point to it are removed later, all together.
   */
  private readonly owners: number[] = []
  /** The number of words in each slot. */
  private readonly lengths: number[] = []
  private readonly postings = new Map<string, number[]>()
  private wordsByInitial = new Map<string, string[]>()
  private liveWords = 0
  private deadWords = 0

  /** The more often a word stands in a text, the better a hit is that text, up to `mostCounted` times. */
  constructor(private readonly mostCounted = HIGHEST_COUNT) {}

  set(number: number, text: string): void {
    this.delete(number)
    if (!text) return
    const slot = this.owners.push(number) - 1
    const words = splitWords(text)
    for (const word of words) {
      const postings = this.postings.get(word) ?? this.addWord(detached(word), [])
      const last = postings.length > 0 ? postings[postings.length - 1]! : -1
      if (last >> COUNT_BITS !== slot) postings.push((slot << COUNT_BITS) + 1)
      else if ((last & HIGHEST_COUNT) < this.mostCounted) postings[postings.length - 1] = last + 1
    }
    this.slots.set(number, slot)
    this.lengths[slot] = words.length
    this.liveWords += words.length
  }

  delete(number: number): void {
    const slot = this.slots.get(number)
    if (slot === undefined) return
    this.slots.delete(number)
    this.owners[slot] = NOBODY
    this.liveWords -= this.lengths[slot]!
    this.deadWords += this.lengths[slot]!
    if (this.deadWords > 10_000 + this.liveWords / 10) this.sweep()
  }

  /**
   * Finds words that begin with this one, or differ from it by at most `edits` characters. `size` is higher than every
   * document number.
   */
  find(word: string, edits: number, size: number): WordMatches | null {
    const candidates = edits > 0 ? [...this.postings.keys()] : (this.wordsByInitial.get(word.charAt(0)) ?? [])
    const terms = candidates.filter(term => closenessOf(term, word, edits) > 0)
    if (terms.length === 0) return null
    const { owners, lengths } = this
    const scores = new Float32Array(size)
    const bestTerms = new Uint32Array(size)
    const averageLength = this.liveWords / this.slots.size
    // Rare words count more. But one that only begins like the word must not come before the word itself, so it counts
    // as no rarer than that.
    const fewestHolders = this.postings.get(word)?.length ?? 0

    for (const [position, term] of terms.entries()) {
      const postings = this.postings.get(term)!
      const holders = Math.min(Math.max(postings.length, fewestHolders), size)
      const weight = closenessOf(term, word, edits) * Math.log(1 + (size - holders + 0.5) / (holders + 0.5))

      for (const posting of postings) {
        const slot = posting >> COUNT_BITS
        const number = owners[slot]!
        const score = weight * frequencyScore(posting & HIGHEST_COUNT, lengths[slot]! / averageLength)
        if (number === NOBODY || score <= scores[number]!) continue
        scores[number] = score
        bestTerms[number] = position
      }
    }
    return { scores, termOf: number => (scores[number] ? terms[bestTerms[number]!] : undefined) }
  }

  private addWord(word: string, postings: number[]): number[] {
    this.postings.set(word, postings)
    const neighbours = this.wordsByInitial.get(word.charAt(0))
    if (neighbours) neighbours.push(word)
    else this.wordsByInitial.set(word.charAt(0), [word])
    return postings
  }

  private sweep(): void {
    this.wordsByInitial = new Map()
    for (const [word, postings] of this.postings) {
      const live = postings.filter(posting => this.owners[posting >> COUNT_BITS] !== NOBODY)
      if (live.length > 0) this.addWord(word, live)
      else this.postings.delete(word)
    }
    this.deadWords = 0
  }
}

function closenessOf(term: string, word: string, edits: number): number {
  const rest = term.length - word.length
  if (term.startsWith(word)) return rest === 0 ? 1 : (weights.prefix * term.length) / (term.length + 0.3 * rest)
  const distance = edits > 0 && Math.abs(rest) <= edits ? editDistance(term, word) : Infinity
  return distance <= edits ? (weights.fuzzy * term.length) / (term.length + distance) : 0
}

function frequencyScore(count: number, relativeLength: number): number {
  const { k, b, d } = bm25
  return d + (count * (k + 1)) / (count + k * (1 - b + b * relativeLength))
}
