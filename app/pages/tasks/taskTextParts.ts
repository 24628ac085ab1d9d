export interface TextPart {
  text: string
  /** Where it leads, for a link. */
  href?: string
}

/** The text of a task without its markup, cut where links begin and end. */
export function taskTextParts(html: string): TextPart[] {
  return partsOf(new DOMParser().parseFromString(html, 'text/html').body)
}

function partsOf(node: Node): TextPart[] {
  const text = node.textContent ?? ''
  if (!(node instanceof Element)) return [{ text }]
  const href = node.matches('a') && node.getAttribute('href')
  return href ? [{ text, href }] : [...node.childNodes].flatMap(partsOf)
}
