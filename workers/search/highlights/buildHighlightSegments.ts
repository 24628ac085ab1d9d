import type { HighlightSegment } from '@/shared/bus/requests/search'

/** Positions in a text, both included. */
export type CharacterRange = [start: number, end: number]

/** Cuts a text into plain and highlighted segments in turn. The first and the last one are plain, and may be empty. */
export function buildHighlightSegments(text: string, ranges: CharacterRange[][]): HighlightSegment[] {
  const segments: HighlightSegment[] = []
  let cursor = 0
  for (const [first, end] of ranges.flat().sort(([one], [other]) => one - other)) {
    const start = Math.max(first, cursor)
    if (end < start) continue
    segments.push({ highlight: false, text: text.slice(cursor, start) })
    segments.push({ highlight: true, text: text.slice(start, end + 1) })
    cursor = end + 1
  }
  return [...segments, { highlight: false, text: text.slice(cursor) }]
}

export function highlightWhole(text: string): HighlightSegment[] {
  return buildHighlightSegments(text, [[[0, text.length]]])
}
