/** A day or a moment, as screens use it. An all-day `end` is the day after the last day. */
export interface TaskDateObject {
  /** Local midnight of an all-day date. */
  date?: Date | null
  dateTime?: Date | null
  timeZone?: string | null
}

/** The same as it is stored and sent: "yyyy-MM-dd", or ISO text in UTC. */
export interface StoredDateObject {
  date?: string | null
  dateTime?: string | null
  timeZone?: string | null
}
