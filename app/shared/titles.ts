import { isValidDate, parseDayKey, toDayKey } from './dates'

/**
 * The date at the head of a title or file name, such as "2024-05-10 Notes" or "2024.05.10". Other texts, and
 * dates that no calendar has, give null.
 */
export function parseDailyDocTitle(text: string): { dailyDoc: string; title: string } | null {
  const match = /^(\d{4})([-.])(\d{2})\2(\d{2})(.*)/.exec(text)
  if (!match) return null

  const [, year, , month, day, rest = ''] = match
  const dailyDoc = `${year}-${month}-${day}`
  const date = parseDayKey(dailyDoc)
  return isValidDate(date) && toDayKey(date) === dailyDoc ? { dailyDoc, title: rest.trim() } : null
}

export function capitalizeWords(text: string): string {
  return text
    .split(' ')
    .map(word => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')
}
