import { format, isValid, parse, parseISO } from 'date-fns'
import type { OperatingSystem } from '@/shared/config'
import type { DateQuestion } from '@/shared/NativeShell'

/** On Android the native picker answers with ISO text, and on iOS in the format that it was asked for. */
export function readPickedDate(value: string | undefined, os: OperatingSystem, question: DateQuestion): Date | null {
  if (!value) return null
  const text = os === 'android' ? format(parseISO(value), question.format) : value
  const date = parse(text, question.format, question.date)
  return isValid(date) ? date : null
}
