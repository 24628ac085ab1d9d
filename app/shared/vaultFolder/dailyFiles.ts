import { MY_DAY_FOLDER } from './specialNames'

const startsWithDay = /^(\d{4})[.\-/](\d{2})[.\-/](\d{2})(.*)$/s

export interface DailyFileName {
  /** "yyyy-MM-dd" */
  dailyDoc: string
  title: string
}

/** The day with which a file's name begins, if it is a real one, and the rest of the name. */
export function extractDailyDoc(name: string): DailyFileName | null {
  const [, year, month, day, rest] = startsWithDay.exec(name) ?? []
  const dailyDoc = `${year}-${month}-${day}`
  if (rest === undefined || !isRealDay(dailyDoc)) return null
  return { dailyDoc, title: rest.trim() }
}

export function isDailyDoc(fileName: string, folderName: string): boolean {
  return folderName === MY_DAY_FOLDER && extractDailyDoc(fileName) !== null
}

/** A date that does not exist, such as 30 February, moves on to the next month when it is read. */
function isRealDay(day: string): boolean {
  const time = Date.parse(`${day}T00:00:00Z`)
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(day)
}
