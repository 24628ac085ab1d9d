/** Marks an element for the tooltip host; the value is markup, as `createTooltip` makes it. */
export const tooltipAttribute = 'data-tooltip'

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** Titles and names go into it as text, never as markup. */
export function createTooltip(text: string): string {
  const escaped = text.replace(/[&<>"']/g, character => entities[character] ?? character)
  return `<div tabindex='-1' class='tooltip'>${escaped}</div>`
}

/** The tooltip markup that an element carries. */
export function getRefText(element: Element): string {
  return element.getAttribute(tooltipAttribute) ?? ''
}
