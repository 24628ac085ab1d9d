import type { TaskDateObject } from '../records'

/** How a person writes dates. */
export interface QuickaddOptions {
  /** Has a clock of twelve hours, so that "friday at 7" can be in the morning and in the evening. */
  pm_bias: boolean
  /** "EU" reads the day before the month. */
  date_format: string
  /** "yyyy-MM-dd" of the page or task: the day on which an hour alone is meant. Without it, that is the next such hour. */
  day?: string
}

/** What the local assistant and the backend answer. What the text does not tell is empty. */
export interface QuickaddReply {
  /** The text without its date. */
  text: string
  /** "yyyy-MM-dd" of a date without a time. */
  date: string
  /** Local time as ISO text. */
  start: string
  end: string
  rrule: string
  /** The date as it stands in the text. */
  parsed_text: string
  /** The rest of it, where other words stand between: "at 5" in "tomorrow call Ann at 5". */
  parsed_elsewhere: string
  /** Where both begin. Not every assistant tells it. */
  parsed_at?: number[]
  /** The text tells only an hour, as "at 5", or only how often, as "every week". */
  leaves_day_open: boolean
  /** It tells a day, be it one that is not settled, as "next friday" on a tuesday, only an end, or in another language. */
  names_day: boolean
}

/** A typed line, taken apart. */
export interface QuickAddResult extends Partial<Omit<QuickaddReply, 'start' | 'end'>> {
  title: string
  labels: string[]
  start?: TaskDateObject | null
  end?: TaskDateObject | null
  start_time?: string | null
  end_time?: string | null
  recurrence?: string | null
}
