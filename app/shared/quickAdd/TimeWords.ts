import type { QuickaddOptions } from './QuickAddResult'

/** Words of a text. */
export interface Place {
  index: number
  text: string
}

/** What comes more seldom says more: "friday 6 April" is the 6 April, if that is a friday. */
export const units = ['day', 'week', 'month', 'year', 'once'] as const
export type Unit = (typeof units)[number]

export interface Clock {
  /** From midnight. */
  minutes: number
  /** "9" can be the morning's and the evening's, and "12" noon and midnight. */
  isOpen: boolean
}

/** What some words say of a time. What they leave open, those beside them can tell, in any order. */
export interface TimeWords extends Place {
  /** Whether it can be on that day. */
  fits?: (day: Date) => boolean
  /** How often such a day comes. */
  comes?: Unit
  /** A day that was named with its year, or by its distance. */
  day?: Date
  /** Of several days in a row, whether this is the last one. */
  ends?: (day: Date) => boolean
  /** One, or the two of a span. */
  clocks?: Clock[]
  /** Minutes. */
  lasts?: number
  every?: { unit?: Unit; interval: number }
  /** How a rule names such days. */
  rule?: string
  /**
   * "9" is an hour only behind a day, and "for 2 hours" a length only behind an hour. "Between 2 and 4" are hours only in a
   * line with a day, and "sun" is a day only beside other words of time.
   */
  needs?: 'day before' | 'hour before' | 'day' | 'company'
}

export type Said = Partial<Record<string, string>>
export type Meaning = Omit<TimeWords, keyof Place>

/** Null: a day is meant, but none that can be told. Undefined: it is no time. */
export type Form = [
  words: string,
  read: (said: Said, now: Date, options: QuickaddOptions) => Meaning | null | undefined,
]
