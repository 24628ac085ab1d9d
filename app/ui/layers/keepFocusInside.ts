const focusable =
  ':is(a[href], button, input, select, textarea, [contenteditable="true"], [tabindex]):not(:disabled, [tabindex="-1"])'

/** Tab goes round inside the box: what lies behind it cannot be reached. */
export function keepFocusInside(box: HTMLElement, event: KeyboardEvent): void {
  if (event.key !== 'Tab' || event.defaultPrevented) return

  const reachable = [...box.querySelectorAll<HTMLElement>(focusable)].filter(({ offsetParent }) => offsetParent)
  const edge = event.shiftKey ? reachable[0] : reachable.at(-1)
  const isAtEdge = document.activeElement === edge || (event.shiftKey && document.activeElement === box)
  if (edge && !isAtEdge) return

  event.preventDefault()
  const next = event.shiftKey ? reachable.at(-1) : reachable[0]
  next?.focus()
}
