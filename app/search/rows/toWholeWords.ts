import { EXCERPT_REACH, type HighlightSegment } from '@/shared/bus/requests/search'

/** An excerpt is cut after so many characters, in the middle of words. Shown are whole ones, with "…" for the rest. */
export function toWholeWords(segments: HighlightSegment[]): HighlightSegment[] {
  const [first, ...others] = segments
  const last = others.pop()
  const lastMatch = others.at(-1)
  if (!first || !last || !lastMatch) return segments
  const endsEarly = lastMatch.text.length + last.text.length >= EXCERPT_REACH
  return [
    { ...first, text: beginWhole(first.text) },
    ...others.map((segment, place) => joinWhole(segment, others[place - 1])),
    { ...last, text: endsEarly ? `${endWhole(last.text)} …` : last.text },
  ]
}

/** Matches that are far apart have their own pieces of the text, with a blank between them. */
function joinWhole(segment: HighlightSegment, match?: HighlightSegment): HighlightSegment {
  const { highlight, text } = segment
  const cut = EXCERPT_REACH - (match?.text.length ?? 0)
  if (highlight || text.length !== cut + 1 + EXCERPT_REACH || text[cut] !== ' ') return segment
  return { highlight, text: `${endWhole(text.slice(0, cut))} ${beginWhole(text.slice(cut))}` }
}

/** What does not begin the text has a blank before it. */
function beginWhole(text: string): string {
  return text.replace(/^ (?:\S{0,15}\s+)?/, '… ')
}

function endWhole(text: string): string {
  return text.replace(/(?:(?<!\s)\s+\S{0,15})?$/, '')
}
