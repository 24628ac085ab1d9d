import { giveWay } from '@/shared/timing'
import { detached, splitWords } from './splitWords'

/** What one word of a query found in one record. */
export interface WordMatch {
  score: number
  term: string
}

interface StoredText {
  number: number
  /** UTF-8: half the size of a string with a single curly quote in it, and no work for the garbage collector. */
  bytes: Uint8Array
  /** Its place in `slots`, from the moment when its words are listed. */
  slot?: number
  distinctWords: number
}

/** A posting is one small integer: the slot of a text, and in its lowest bits how often the word stands there. */
const COUNT_BITS = 4
const HIGHEST_COUNT = 2 ** COUNT_BITS - 1
const SLICE_MILLISECONDS = 8
/** The constants of BM25+, as the index of the titles has them, so that the scores of both can be added. */
const bm25 = { k: 1.2, b: 0.7, d: 0.5 }
const encoder = new TextEncoder()
const decoder = new TextDecoder()

/**
 * The texts of all records by their words. A general index keeps a map for every word, which for the millions of
 * pairs of word and page in a large vault takes several times the memory and time of these plain lists.
 */
export class TextIndex {
  private readonly texts = new Map<number, StoredText>()
  private readonly waiting = new Set<StoredText>()
  /** A text that is replaced leaves its slot empty; the postings that point there are swept out later. */
  private readonly slots: (StoredText | undefined)[] = []
  private readonly postings = new Map<string, number[]>()
  private wordsByInitial = new Map<string, string[]>()
  private livePostings = 0
  private deadPostings = 0
  private isWorking = false

  get isWaiting(): boolean {
    return this.waiting.size > 0
  }

  get(number: number): string {
    const text = this.texts.get(number)
    return text ? decoder.decode(text.bytes) : ''
  }

  set(number: number, content: string, isUrgent: boolean): void {
    if (this.get(number) === content) return
    this.delete(number)
    if (!content) return
    const text = { number, bytes: encoder.encode(content), distinctWords: 0 }
    this.texts.set(number, text)
    if (isUrgent) return this.listWords(text, content)
    this.waiting.add(text)
    void this.workOff()
  }

  delete(number: number): void {
    const text = this.texts.get(number)
    if (!text) return
    this.texts.delete(number)
    this.waiting.delete(text)
    if (text.slot === undefined) return
    this.slots[text.slot] = undefined
    this.livePostings -= text.distinctWords
    this.deadPostings += text.distinctWords
    if (this.deadPostings > 10_000 + this.livePostings / 10) this.sweep()
  }

  /** By document number: the texts with a word that begins so, each with the best of those words. */
  find(beginning: string, prefixWeight: number): Map<number, WordMatch> {
    const matches = new Map<number, WordMatch>()
    const total = this.texts.size - this.waiting.size
    const averageLength = this.livePostings / total

    for (const term of this.wordsByInitial.get(beginning.charAt(0)) ?? []) {
      if (!term.startsWith(beginning)) continue
      const postings = this.postings.get(term)!
      const rest = term.length - beginning.length
      const closeness = rest === 0 ? 1 : (prefixWeight * term.length) / (term.length + 0.3 * rest)
      const holders = Math.min(postings.length, total)
      const weight = closeness * Math.log(1 + (total - holders + 0.5) / (holders + 0.5))

      for (const posting of postings) {
        const text = this.slots[posting >> COUNT_BITS]
        if (!text) continue
        const score = weight * frequencyScore(posting & HIGHEST_COUNT, text.distinctWords / averageLength)
        if (score > (matches.get(text.number)?.score ?? 0)) matches.set(text.number, { score, term })
      }
    }
    return matches
  }

  /** In short slices, between which queries, saves and further titles pass. */
  private async workOff(): Promise<void> {
    if (this.isWorking) return
    this.isWorking = true
    while (this.isWaiting) {
      await giveWay()
      const end = performance.now() + SLICE_MILLISECONDS
      for (const text of this.waiting) {
        this.waiting.delete(text)
        this.listWords(text, decoder.decode(text.bytes))
        if (performance.now() > end) break
      }
    }
    this.isWorking = false
  }

  private listWords(text: StoredText, content: string): void {
    const slot = this.slots.push(text) - 1
    text.slot = slot
    for (const word of splitWords(content)) {
      const postings = this.postings.get(word) ?? this.addWord(detached(word), [])
      const last = postings.at(-1) ?? -1
      if (last >> COUNT_BITS !== slot) {
        postings.push((slot << COUNT_BITS) + 1)
        text.distinctWords += 1
      } else if ((last & HIGHEST_COUNT) < HIGHEST_COUNT) postings[postings.length - 1] = last + 1
    }
    this.livePostings += text.distinctWords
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
      const live = postings.filter(posting => this.slots[posting >> COUNT_BITS])
      if (live.length > 0) this.addWord(word, live)
      else this.postings.delete(word)
    }
    this.deadPostings = 0
  }
}

function frequencyScore(count: number, relativeLength: number): number {
  const { k, b, d } = bm25
  return d + (count * (k + 1)) / (count + k * (1 - b + b * relativeLength))
}
