const tag = /<(\/?)([a-z][\w-]*)(?:"[^"]*"|'[^']*'|[^"'>])*>/gi
const voidElement = /^(?:br|hr|img|input|col|wbr)$/i
const blockElement = /<(?:p|h[1-6]|ul|ol|li|div|blockquote|pre|table|t[a-z]+)\b/i

/**
 * The blocks of a page or of one of its elements; where there are none, its marks and its words, each with the space
 * after it. Together they are the text.
 */
export function splitContent(html: string): string[] {
  return blockElement.test(html) ? splitElements(html) : (html.match(/<[^>]*>|[^<\s]+\s*|\s+|</g) ?? [])
}

function splitElements(html: string): string[] {
  const parts: string[] = []
  let depth = 0
  let start = 0
  const cutAt = (end: number) => {
    if (end > start) parts.push(html.slice(start, end))
    start = end
  }
  for (const match of html.matchAll(tag)) {
    const [text, closing, name] = match
    if (voidElement.test(name!) || text.endsWith('/>')) continue
    if (!closing && depth++ === 0) cutAt(match.index)
    if (closing && depth > 0 && --depth === 0) cutAt(match.index + text.length)
  }
  cutAt(html.length)
  return parts
}

export function readElement(html: string): { name: string; opening: string; inner: string } | null {
  const [opening, , name] = html.match(new RegExp(tag.source, 'i')) ?? []
  const closing = `</${name}>`
  if (!opening || !name || !html.startsWith(opening) || !html.endsWith(closing)) return null
  return { name, opening, inner: html.slice(opening.length, -closing.length) }
}
