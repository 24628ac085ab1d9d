import type { Spacing } from './ShownLines'

const blocks =
  /^(?:address|article|aside|blockquote|body|caption|center|dd|details|dialog|dir|div|dl|dt|fieldset|figcaption|figure|footer|form|h[1-6]|header|hgroup|hr|legend|li|main|menu|nav|ol|option|p|pre|section|summary|table|ul)$/
const unseen =
  /^(?:audio|canvas|colgroup|datalist|embed|head|iframe|link|meta|noscript|object|rp|script|style|svg|template|textarea|title|video)$/

/** How a browser lays out an element: within a line, on lines of its own, or not at all. */
export function displayOf(element: HTMLElement): 'inline' | 'block' | 'none' {
  const { display } = element.style
  const parent = element.parentElement
  const isFolded = parent?.localName === 'details' && !parent.hasAttribute('open') && element.localName !== 'summary'
  if (display === 'none' || element.hidden || isFolded || unseen.test(element.localName)) return 'none'
  if (/^(?:inline|contents)/.test(display)) return 'inline'
  const isOwnLine = display !== '' || /^(?:flex|grid)$/.test(parent?.style.display ?? '')
  return isOwnLine || isNamedBlock(element) ? 'block' : 'inline'
}

/** Whether its name makes it a block, whatever its style says. */
export function isNamedBlock({ localName }: Element): boolean {
  return blocks.test(localName)
}

/** What becomes of the blanks and line breaks in the element's text. */
export function spacingOf({ style }: HTMLElement, around: Spacing): Spacing {
  const { whiteSpace } = style
  if (!whiteSpace || whiteSpace === 'inherit') return around
  if (whiteSpace === 'pre-line') return 'lines'
  return /^(?:pre|break-spaces)/.test(whiteSpace) ? 'kept' : 'joined'
}
