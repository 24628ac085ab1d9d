interface TextSpan {
  start: number
  end: number
}

/**
 * Answers a function that tells whether an index of the page lies in code: in a `<code>` element, or between two "```"
 * in the text. Ask it for indexes in ascending order, since it goes through the page only once.
 */
export function codeIn(html: string): (index: number) => boolean {
  const elements = findCodeElements(html)
  const isInElement = spansInOrder(elements)
  const isInFences = spansInOrder(findFences(html, elements))
  return index => {
    const answers = [isInElement(index), isInFences(index)]
    return answers.includes(true)
  }
}

function findCodeElements(html: string): TextSpan[] {
  const spans: TextSpan[] = []
  const opening = /<code(?: [^<>]*)?>/g
  for (let match = opening.exec(html); match; match = opening.exec(html)) {
    const end = html.indexOf('</code>', opening.lastIndex)
    if (end < 0) break
    opening.lastIndex = end + '</code>'.length
    spans.push({ start: match.index, end: opening.lastIndex })
  }
  return spans
}

function findFences(html: string, elements: TextSpan[]): TextSpan[] {
  if (!html.includes('```')) return []
  const isInElement = spansInOrder(elements)
  const marks = [...html.matchAll(/```/g)].map(({ index }) => index).filter(index => !isInElement(index))
  const spans: TextSpan[] = []
  for (let opening = 0; opening + 1 < marks.length; opening += 2) {
    spans.push({ start: marks[opening]!, end: marks[opening + 1]! })
  }
  return spans
}

function spansInOrder(spans: TextSpan[]): (index: number) => boolean {
  let next = 0
  return index => {
    while (next < spans.length && spans[next]!.end <= index) next++
    const span = spans[next]
    return span !== undefined && span.start < index
  }
}
