import { giveWay } from '@/shared/timing'
import type { WordIndex } from './WordIndex'

const SLICE_MILLISECONDS = 8
const encoder = new TextEncoder()
const decoder = new TextDecoder()

/** Keeps the texts of all records for excerpts, and hands them to their index when there is time. */
export class TextStore {
  /** UTF-8: half the size of a string with a single curly quote in it, and no work for the garbage collector. */
  private readonly texts = new Map<number, Uint8Array>()
  private readonly waiting = new Set<number>()
  private isWorking = false

  constructor(private readonly words: WordIndex) {}

  get isWaiting(): boolean {
    return this.waiting.size > 0
  }

  get(number: number): string {
    const bytes = this.texts.get(number)
    return bytes ? decoder.decode(bytes) : ''
  }

  set(number: number, text: string, isUrgent: boolean): void {
    if (this.get(number) === text) return
    this.delete(number)
    if (!text) return
    this.texts.set(number, encoder.encode(text))
    if (isUrgent) return this.words.set(number, text)
    this.waiting.add(number)
    if (!this.isWorking) void this.workOff()
  }

  delete(number: number): void {
    this.texts.delete(number)
    this.waiting.delete(number)
    this.words.delete(number)
  }

  /** In short slices, between which queries, saves and further titles pass. */
  private async workOff(): Promise<void> {
    this.isWorking = true
    while (this.isWaiting) {
      await giveWay()
      const end = performance.now() + SLICE_MILLISECONDS
      for (const number of this.waiting) {
        this.waiting.delete(number)
        this.words.set(number, this.get(number))
        if (performance.now() > end) break
      }
    }
    this.isWorking = false
  }
}
