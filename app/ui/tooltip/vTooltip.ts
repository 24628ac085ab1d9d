import type { ObjectDirective } from 'vue'
import type { Placement } from '@floating-ui/vue'
import { createTooltip, tooltipAttribute } from './tooltipMarkup'

export interface TooltipOptions {
  text?: string
  /** In place of a text: what `getShortcutTooltipString` gives, for example. */
  markup?: string
  placement?: Placement
  /** Milliseconds until it shows. */
  delay?: number
}

function markupOf({ text, markup }: TooltipOptions): string {
  return markup || (text ? createTooltip(text) : '')
}

function apply(element: HTMLElement, value: string | TooltipOptions | null | undefined): void {
  const options = typeof value === 'string' ? { text: value } : (value ?? {})
  const markup = markupOf(options)
  element.toggleAttribute(tooltipAttribute, Boolean(markup))
  if (markup) element.setAttribute(tooltipAttribute, markup)
  if (options.placement) element.dataset.tooltipPlacement = options.placement
  if (options.delay !== undefined) element.dataset.tooltipDelay = String(options.delay)
  // A button that shows only an icon is named by its tooltip.
  if (options.text && !element.textContent.trim()) element.ariaLabel = options.text
}

/** `v-tooltip="'Back'"`: a hint beside an element, drawn by the `TooltipHost` of the layout. */
export const vTooltip: ObjectDirective<HTMLElement, string | TooltipOptions | null | undefined> = {
  mounted: (element, { value }) => apply(element, value),
  updated: (element, { value }) => apply(element, value),
}
