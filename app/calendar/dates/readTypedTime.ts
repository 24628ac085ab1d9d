import { TimeFormat } from '@/shared/constants'

interface Clock {
  timeFormat: TimeFormat
  /** Minutes from midnight. For the end of something: the time that is meant is the next one after this. */
  after?: number | undefined
}

const HALF_DAY = 720
/** By "7" alone people mean the evening, and by "8" the morning. */
const FIRST_MORNING_HOUR = 8

/** Reads a time as people type it, such as "4pm", "9.30", "1630" or "17", into minutes from midnight. */
export function readTypedTime(typed: string, { timeFormat, after }: Clock): number | null {
  const match = /^(\d{1,2})(?:[:.h]?(\d\d)|[:.h])?(?:([ap])\.?(?:m\.?)?)?$/i.exec(typed.replaceAll(' ', ''))
  if (!match) return null

  const [hours, minutes] = [Number(match[1]), Number(match[2] ?? 0)]
  const half = match[3]?.toLowerCase()
  const isOnClock = half ? hours >= 1 && hours <= 12 : hours < 24
  if (!isOnClock || minutes > 59) return null

  const morning = (hours % 12) * 60 + minutes
  const afternoon = morning + HALF_DAY
  if (half) return half === 'p' ? afternoon : morning
  const isHalfOpen = timeFormat === TimeFormat.HOUR_12 && /^[1-9]/.test(match[1]!) && hours <= 12
  if (!isHalfOpen) return hours * 60 + minutes
  if (after !== undefined) return [morning, afternoon].find(time => time > after) ?? morning
  return hours < FIRST_MORNING_HOUR || hours === 12 ? afternoon : morning
}
