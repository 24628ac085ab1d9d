/** Marks an element for the tooltip host; the value is markup, as `createTooltip` makes it. */
export const tooltipAttribute = 'data-tooltip'

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** Titles and names go into it as text, never as markup. */
export function createTooltip(text: string): string {
  return `<div tabindex='-1' class='tooltip'>${escape(text)}</div>`
}

/** The name of an action with the keys that do it. */
export function createKeyTooltip(text: string, keys: string[]): string {
  const caps = keys.map(key => `<span class="tooltip-button">${escape(key)}</span>`)
  return `<div class="tooltip">${escape(text)}<span class="tooltip-divider"></span>${caps.join(' ')}</div>`
}

function escape(text: string): string {
  return text.replace(/[&<>"']/g, character => entities[character] ?? character)
}

/** The tooltip markup that an element carries. */
export function getRefText(element: Element): string {
  return element.getAttribute(tooltipAttribute) ?? ''
}
