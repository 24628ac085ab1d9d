/** Reads a time as people type it, such as "4pm", "9.30", "1630" or "17", into minutes from midnight. */
export function readTypedTime(typed: string): number | null {
  const match = /^(\d{1,2})(?:[:.h]?(\d\d)|[:.h])?(?:([ap])\.?(?:m\.?)?)?$/i.exec(typed.replaceAll(' ', ''))
  if (!match) return null

  const [hours, minutes] = [Number(match[1]), Number(match[2] ?? 0)]
  const half = match[3]?.toLowerCase()
  const isOnClock = half ? hours >= 1 && hours <= 12 : hours < 24
  if (!isOnClock || minutes > 59) return null
  return (half ? (hours % 12) + (half === 'p' ? 12 : 0) : hours) * 60 + minutes
}
