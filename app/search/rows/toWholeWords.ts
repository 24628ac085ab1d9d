import { EXCERPT_REACH, type HighlightSegment } from '@/shared/bus/requests/search'

/** An excerpt is cut after so many characters, in the middle of words. Shown are whole ones, with "…" for the rest. */
export function toWholeWords(segments: HighlightSegment[]): HighlightSegment[] {
  const [first, ...others] = segments
  const last = others.pop()
  const lastMatch = others.at(-1)
  if (!first || !last || !lastMatch) return segments
  const endsEarly = lastMatch.text.length + last.text.length >= EXCERPT_REACH
  return [
    // An excerpt that does not begin the text has a blank before it.
    { ...first, text: first.text.replace(/^ (?:\S{0,15}\s+)?/, '… ') },
    ...others,
    { ...last, text: endsEarly ? last.text.replace(/(?:\s+\S{0,15})?$/, ' …') : last.text },
  ]
}
