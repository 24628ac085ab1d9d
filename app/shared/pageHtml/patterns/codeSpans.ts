export interface TextSpan {
  start: number
  end: number
}

/** Inline code, code blocks and what stands between two fences of backticks. What is never closed is no code. */
export function findCodeSpans(html: string): TextSpan[] {
  const elements = [...html.matchAll(/<code(?: [^>]*)?>[^]*?<\/code>/g)].map(match => ({
    start: match.index,
    end: match.index + match[0].length,
  }))
  const fenceMarks = html.includes('```') ? [...html.matchAll(/```/g)] : []
  const fences = fenceMarks.map(match => match.index).filter(index => !isInside(elements, index))

  const spans = elements
  for (let opening = 0; opening + 1 < fences.length; opening += 2) {
    spans.push({ start: fences[opening]!, end: fences[opening + 1]! })
  }
  return spans
}

export function isInside(spans: TextSpan[], index: number): boolean {
  return spans.some(({ start, end }) => start < index && index < end)
}
