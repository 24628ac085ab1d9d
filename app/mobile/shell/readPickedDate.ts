import { format, isValid, parse, parseISO } from 'date-fns'
import type { OperatingSystem } from '@/shared/config'
import type { DateQuestion } from '@/shared/NativeShell'

/** The native picker answers with ISO text on Android, and on iOS in the format that it was given. */
export function readPickedDate(value: string | undefined, os: OperatingSystem, question: DateQuestion): Date | null {
  if (!value) return null
  const text = os === 'android' ? format(parseISO(value), question.format) : value
  const date = parse(text, question.format, question.date)
  return isValid(date) ? date : null
}
