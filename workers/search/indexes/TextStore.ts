import { fillNamePlaceholders, listNamedIds } from '@/shared/pageHtml/namePlaceholders'
import { giveWay } from '@/shared/timing'
import type { WordIndex } from './WordIndex'

const SLICE_MILLISECONDS = 8
const encoder = new TextEncoder()
const decoder = new TextDecoder()

/** Keeps the texts of all records, from which excerpts are made, and indexes their words when there is time. */
export class TextStore {
  /**
   * As UTF-8. A string needs twice the memory as soon as it has a single curly quote, and gives the garbage collector
   * work.
   */
  private readonly texts = new Map<number, Uint8Array>()
  /** The present names of records, by their ids. */
  private readonly names = new Map<string, string>()
  /** The numbers of texts that name a record, by the id of that record. */
  private readonly naming = new Map<string, Set<number>>()
  private readonly waiting = new Set<number>()
  private isWorking = false

  constructor(private readonly words: WordIndex) {}

  get isWaiting(): boolean {
    return this.waiting.size > 0
  }

  get(number: number): string {
    return fillNamePlaceholders(this.read(number), id => this.names.get(id))
  }

  set(number: number, text: string, isUrgent: boolean): void {
    if (this.read(number) === text) return
    this.delete(number)
    if (!text) return
    this.texts.set(number, encoder.encode(text))
    for (const id of listNamedIds(text)) {
      if (!this.naming.has(id)) this.naming.set(id, new Set())
      this.naming.get(id)!.add(number)
    }
    if (isUrgent) return this.words.set(number, this.get(number))
    this.queue(number)
  }

  /**
   * Notes the new name of a record. Texts that name it are indexed again, so that they are found by that name. For a
   * record without a name, they keep the name that they have stored themselves.
   */
  rename(id: string, name: string): void {
    if (name) this.names.set(id, name)
    else this.names.delete(id)
    for (const number of this.naming.get(id) ?? []) this.queue(number)
  }

  delete(number: number): void {
    for (const id of listNamedIds(this.read(number))) this.naming.get(id)?.delete(number)
    this.texts.delete(number)
    this.waiting.delete(number)
    this.words.delete(number)
  }

  /** The text as it was given, with placeholders for the names of other records. */
  private read(number: number): string {
    const bytes = this.texts.get(number)
    return bytes ? decoder.decode(bytes) : ''
  }

  private queue(number: number): void {
    this.waiting.add(number)
    if (!this.isWorking) void this.workOff()
  }

  /** Indexes the waiting texts in short slices, so that queries and changes need not wait. */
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
